import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { fireEvent, render, screen, waitFor } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterAll, beforeEach, expect, it } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { clearUserAuth, setUserData, setUserToken } = await import("@core");
const { AppBuilderHost } = await import("../building/app-builder-host");
const { idOf, manifestOf, NEW_DRAFT } = await import("../building/app-draft");
const { validateAppManifest } = await import("../registry/validate-app-manifest");
const { publisherBadge } = await import("./publisher-badge");
const { SubmissionsList } = await import("./submissions-list");
afterAll(engine.stop);

let asked: string[] = [];
beforeEach(() => {
  clearUserAuth();
  localStorage.clear();
  setUserToken("token");
  setUserData({ id: "u1", name: "Ada", email: "ada@example.com", role: "admin" });
  asked = [];
  engine.answer(({ method, path, body }) => {
    if (method === "POST") asked.push(`${path} ${body}`.trim());
    if (path === "/api/apps/submit") return { json: { submissionId: "s9", status: "submitted", deduped: true } };
    if (method === "POST") return { status: 409, json: { details: ["one", "two"], error: "no" } };
    const submission = { id: "s1", app_id: "acme.notes", app_name: "Notes", app_version: "1.0.0", status: "submitted" };
    return { json: { submissions: [submission], byStatus: { submitted: 1 } } };
  });
});

const open = (state: object | null = null) =>
  render(
    <MemoryRouter initialEntries={[{ pathname: "/console/app-submissions", state }]}>
      <SubmissionsList />
    </MemoryRouter>,
  );

it("refuses what is no manifest before it is sent, and takes one that another page has sent along", async () => {
  open({ forkSeed: '{"name": "Notes"' });
  const field = await screen.findByLabelText<HTMLTextAreaElement>("Manifest");
  const submit = () => fireEvent.click(screen.getByRole("button", { name: "Submit for review" }));
  submit();
  await screen.findByText("Not valid JSON.");
  fireEvent.change(field, { target: { value: '{"id": "a b", "name": "Notes", "version": "1.0.0"}' } });
  submit();
  await screen.findByText(/^id: /);
  expect(asked).toEqual([]);

  fireEvent.change(field, { target: { value: '{"id": "a.b", "name": "Notes", "version": "1.0.0"}' } });
  submit();
  await screen.findByText("Already submitted — s9 · submitted");
  expect(field.value).toBe("");
});

it("keeps the question with its reason when a rejection is refused, and says why", async () => {
  open();
  fireEvent.click(await screen.findByRole("button", { name: "Reject Notes" }));
  fireEvent.change(await screen.findByLabelText("Reason"), { target: { value: " too early " } });
  fireEvent.click(screen.getByRole("button", { name: "Reject" }));
  await screen.findByText("one; two");
  expect(asked).toEqual(['/api/admin/app-submissions/s1/reject {"reason":"too early"}']);
  expect(screen.getByRole("dialog", { name: "Reject “Notes”?" })).toBeTruthy();
});

it.each([
  [{ publisher_verified: 1, publisher_attestation_state: "revoked" }, "verified"],
  [{ publisher_attestation_state: "owner_mismatch" }, "owner mismatch"],
  [{ publisher_attestation_state: "active", publisher_verified_at_approval: true }, "manifest invalid"],
  [{ publisher_attestation_state: "active" }, "publisher attested"],
  [{ publisher_verified_at_approval: 1 }, "verification unavailable"],
  [{}, "unverified"],
])("trusts the publisher of %j as: %s", (submission, label) => expect(publisherBadge(submission).label).toBe(label));

it.each(["天気", "Погода", "Việt Đơn", "🌧", "x".repeat(120), `${"a".repeat(49)} b`])(
  "gives an app named %s an id",
  (name) => {
    const draft = { ...NEW_DRAFT, name, agents: [{ name, description: "" }] };
    expect(validateAppManifest(manifestOf(draft, `${"l".repeat(64)}@example.com`)).ok).toBe(true);
    expect(idOf(name)).not.toBe(idOf(`雨${name}`));
  },
);

it("makes a manifest that passes out of a draft, and keeps the draft over a reload", async () => {
  const agents = [
    { name: "Nôte keeper", description: "" },
    { name: " ", description: "nobody" },
  ];
  const manifest = manifestOf({ ...NEW_DRAFT, name: "Grower notes", agents }, "Ada.L@example.com");
  expect(manifest).toMatchObject({
    id: "community.ada-l.grower-notes",
    agentCapabilities: { agents: [{ externalId: "note-keeper", name: "Nôte keeper" }] },
  });
  expect(validateAppManifest(manifest).ok).toBe(true);

  const draw = () =>
    render(
      <MemoryRouter>
        <AppBuilderHost />
      </MemoryRouter>,
    );
  const { unmount } = draw();
  fireEvent.change(await screen.findByLabelText("Name"), { target: { value: "Grower notes" } });
  unmount();
  draw();
  expect((await screen.findByLabelText<HTMLInputElement>("Name")).value).toBe("Grower notes");
  await waitFor(() => expect(asked).toEqual([]));
});
