/*
 * Takes an app's manifest from a signed-in person and holds it as a submission until an
 * administrator decides on it. Submitting checks the manifest with `readManifest`, compares it
 * with earlier submissions of the same app id and stores it as `submitted`. Approving reads the
 * stored manifest once more and puts the result into the catalogue; rejecting keeps the submission
 * with its reason. Both decisions go through `open`, which refuses a submission that has been
 * decided on.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import { appsIn, sha256 } from "./apps";
import {
  type ListedSubmission,
  listSubmissions,
  publisherOf,
  readManifest,
  type Submission,
  submissionsIn,
} from "./submissions";

/**
 * Compared with the length of the JSON text, so it limits UTF-16 units, 524,288 of them, and not
 * bytes.
 */
const MAX_MANIFEST = 512 * 1024;

/**
 * The flags come after the spread, so they win over stored fields of the same names.
 */
const shown = ({ manifest_hash: _, ...submission }: ListedSubmission) => ({
  ...submission,
  // Nobody vouches for publishers on this engine.
  ...{ publisher_verified: false, publisher_verified_at_approval: false },
  ...{ manifest_attested: false, manifest_attestation_valid: false },
});

/** The way of an app into the catalogue: anybody submits it, an administrator lets it in. */
export function registerAppSubmissions(api: Api, { store }: Engine): void {
  const { catalog } = appsIn(store);
  const submissions = submissionsIn(store);
  const open = (id: string): Submission => {
    const submission = submissions.get(id);
    if (!submission) throw notFound("submission");
    if (submission.status !== "submitted") throw new Refusal(409, "This app has been decided on already.");
    return submission;
  };

  api.user("POST /api/apps/submit", ({ person, body }) => {
    const { manifest } = body({ manifest: z.record(z.string(), z.unknown()) });
    const text = JSON.stringify(manifest);
    const read =
      text.length > MAX_MANIFEST
        ? { errors: ["manifest: is too large"] }
        : readManifest(manifest, publisherOf(person.email));
    if ("errors" in read) throw new Refusal(400, "This is no app manifest.", { details: read.errors });
    const { id, name, version, publisher } = read.app;
    const before = listSubmissions(store).filter((known) => known.app_id === id);
    // The hash is of the JSON text, so the order of keys counts. Earlier submissions of any status
    // match: a rejected text that is sent again gets its old id and `rejected` back, not a new
    // submission.
    const same = before.find((known) => known.manifest_hash === sha256(text));
    if (same) return { submissionId: same.id, status: same.status, deduped: true, warnings: [] };
    // Otherwise anybody could take an app over under its own name.
    if (before.some(({ submitted_by }) => submitted_by !== person.email) || (catalog.get(id) && before.length === 0))
      throw new Refusal(409, "An app of somebody else has this id.");
    const made: Submission = {
      ...{ id: newId("sub"), app_id: id, app_name: name, app_version: version, status: "submitted" },
      ...{ publisher_id: publisher.id, submitted_by: person.email, created_at: new Date().toISOString() },
      ...{ rejection_reason: null, manifest, manifest_hash: sha256(text) },
    };
    // Earlier submissions that are still open give way to the new one. Decided ones stay, and go
    // on showing who holds the app id.
    store.write(() => {
      // Approved after this one, an earlier text would take its place.
      for (const earlier of before) if (earlier.status === "submitted") submissions.remove(earlier.id);
      submissions.putBounded(made.submitted_by, made);
    });
    return { submissionId: made.id, status: made.status, deduped: false, warnings: [] };
  });

  api.admin("GET /api/admin/app-submissions", ({ query }) => {
    const { status } = query({ status: z.string().optional() });
    // Counted before the filter: with two submitted and one rejected, `status=rejected` lists one
    // and still counts both kinds.
    const all = listSubmissions(store);
    const byStatus: Record<string, number> = {};
    for (const submission of all) byStatus[submission.status] = (byStatus[submission.status] ?? 0) + 1;
    return {
      submissions: all
        .filter((submission) => !status || submission.status === status)
        .toReversed()
        .map(shown),
      byStatus,
    };
  });

  api.admin("GET /api/admin/app-submissions/:id", ({ params }) => {
    const submission = submissions.get(params.id);
    if (!submission) throw notFound("submission");
    return { submission: { ...shown(submission), manifest: submission.manifest, warnings: [] } };
  });

  api.admin("POST /api/admin/app-submissions/:id/approve", ({ params }) => {
    const submission = open(params.id);
    // Checked again, as the rules may have changed since it was submitted. The publisher is the
    // one stored then, not the administrator who approves.
    const read = readManifest(submission.manifest, submission.publisher_id);
    if ("errors" in read) throw new Refusal(409, read.errors.join("; "));
    store.write(() => {
      catalog.put("", read.app);
      submissions.put(submission.submitted_by, { ...submission, status: "approved" });
    });
    return {};
  });

  api.admin("POST /api/admin/app-submissions/:id/reject", ({ params, body }) => {
    const { reason } = body({ reason: z.string().trim().max(1000).default("") });
    const submission = open(params.id);
    // A reason of nothing but spaces is empty after the trim and is stored as null.
    submissions.put(submission.submitted_by, { ...submission, status: "rejected", rejection_reason: reason || null });
    return {};
  });
}
