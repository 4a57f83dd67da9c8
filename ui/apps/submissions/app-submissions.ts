import {
  countText,
  listOf,
  recordOf,
  requestAsAdmin,
  requestJson,
  sanitizeText,
  sharedQuery,
  statusText,
  textOf,
} from "@core";
import { publisherBadge, type Trust } from "./publisher-badge";

export const SUBMISSION_FILTERS = ["submitted", "all", "approved", "rejected"] as const;
export type SubmissionFilter = (typeof SUBMISSION_FILTERS)[number];

export interface AppSubmission {
  id: string;
  appId: string;
  name: string;
  version: string;
  status: string;
  publisherId: string;
  submittedBy: string;
  createdAt: string;
  rejectionReason: string;
  trust: Trust;
}

const PATH = "/api/admin/app-submissions";
const pathOf = (id: string, action = "") => `${PATH}/${encodeURIComponent(id)}${action}`;

function refusal(status: number, body: unknown): string {
  const { details, error } = recordOf(body);
  const all = listOf(details).flatMap((detail) => textOf(detail) ?? []);
  return all.length > 0 ? all.join("; ") : (textOf(error) ?? statusText(status));
}

function parseSubmission(value: unknown): AppSubmission[] {
  const fields = recordOf(value);
  const id = textOf(fields["id"]);
  const words = (name: string) => sanitizeText(fields[name], 300);
  if (!id) return [];
  return [
    {
      ...{ id, appId: words("app_id"), name: words("app_name"), version: words("app_version") },
      ...{ status: words("status"), publisherId: words("publisher_id"), submittedBy: words("submitted_by") },
      ...{ createdAt: words("created_at"), rejectionReason: words("rejection_reason") },
      trust: publisherBadge(fields),
    },
  ];
}

export interface SubmissionList {
  submissions: AppSubmission[];
  counts: Record<string, number>;
}

export const SUBMISSIONS = sharedQuery("app submissions", (filter: SubmissionFilter, signal) =>
  requestAsAdmin(filter === "all" ? PATH : `${PATH}?status=${filter}`, {
    ...{ signal, refusal },
    parse(answer): SubmissionList {
      const { submissions, byStatus } = recordOf(answer);
      const counts = Object.entries(recordOf(byStatus)).map(([status, count]) => [status, Number(count) || 0]);
      return { submissions: listOf(submissions).flatMap(parseSubmission), counts: Object.fromEntries(counts) };
    },
  }),
);

export interface SubmissionDetail {
  trust: Trust;
  manifest: string;
  warnings: string[];
}

export const fetchSubmission = (id: string, signal: AbortSignal): Promise<SubmissionDetail> =>
  requestAsAdmin(pathOf(id), {
    ...{ signal, refusal },
    parse(answer) {
      const { submission, publisher_attestation_state: state } = recordOf(answer);
      const fields = recordOf(submission);
      return {
        trust: publisherBadge({ ...fields, ...(state !== undefined && { publisher_attestation_state: state }) }),
        manifest: sanitizeText(JSON.stringify(fields["manifest"], null, 2), Number.POSITIVE_INFINITY),
        warnings: listOf(fields["warnings"]).flatMap((warning) => textOf(warning) ?? []),
      };
    },
  });

export const approveSubmission = ({ id }: AppSubmission) =>
  requestAsAdmin(pathOf(id, "/approve"), { method: "POST", refusal });

export const rejectSubmission = ({ id }: AppSubmission, reason: string) =>
  requestAsAdmin(pathOf(id, "/reject"), { method: "POST", json: { reason: reason.trim() }, refusal });

/** Goes out in the user's own name. Gives what became of it, in words. */
export const submitAppManifest = (manifest: unknown): Promise<string> =>
  requestJson("/api/apps/submit", {
    ...{ method: "POST", json: { manifest }, refusal },
    parse(answer) {
      const { submissionId, status, deduped, warnings } = recordOf(answer);
      const count = listOf(warnings).length;
      const remarks = count > 0 ? ` (${countText(count, "warning")})` : "";
      const start = deduped === true ? "Already submitted" : "Submitted";
      return `${start} — ${sanitizeText(submissionId, 80)} · ${sanitizeText(status, 40)}${remarks}`;
    },
  });
