/*
 * Drives the panel against a fake engine and checks both what is shown and which requests were
 * sent. The fake doesn't apply writes: a test sets `triggers` to the list that the next load
 * should find, and does so before the click that causes the reload. `answers` holds the replies to
 * other calls, which a test overrides before it renders or clicks.
 */
import type { UserData } from "@shared/bridge";
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineAnswer, held, startFakeEngine } from "../../../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
/**
 * Imported dynamically because static imports are evaluated before the code of this module. This
 * way the engine's address is already in place while these modules load.
 */
const { clearUserAuth, setUserData } = await import("@core");
const { FlowTriggersPanel } = await import("./flow-triggers-panel");

const admin: UserData = { id: "u", name: "Ada", email: "a@b.example", role: "admin" };
/**
 * `fields` is spread last and so wins over the defaults: `trigger("old", { enabled: false })` is a
 * paused trigger in Frost.
 */
const trigger = (id: string, fields: object = {}) => ({
  ...{ id, event: "post_message", channel_id: "ch", channel_slug: "frost", channel_name: "Frost", enabled: true },
  ...{ name: "Old", ...fields },
});
/**
 * The action is a JSON string here, as the engine sends it. An action without `consent` is what
 * makes a trigger need review.
 */
const hook = (id: string, action: object, enabled = true) => ({ id, enabled, action_config: JSON.stringify(action) });

let triggers: object[] = [];
let answers: Record<string, EngineAnswer> = {};
beforeEach(() => {
  clearUserAuth();
  setUserData(admin);
  triggers = [];
  answers = {
    "GET /api/admin/channels": { json: { channels: [{ id: "ch", slug: "frost", name: "Frost" }] } },
    "GET /api/admin/flows/f": { json: { flow: { id: "f", status: "active", spec_hash: "h1", nodes: [], edges: [] } } },
  };
  // Reads `triggers` anew at each request, so a reassignment takes effect with the next load. A
  // call without an entry in `answers` gets an empty object.
  engine.answer(({ method, path }) => {
    if (method === "GET" && path === "/api/admin/flows/f/triggers") return { json: { triggers, events: [] } };
    return answers[`${method} ${path}`] ?? { json: {} };
  });
});
/**
 * The trim removes the space that is left behind a path when the request has no body, as with
 * DELETE.
 */
const sent = (method: string) =>
  engine.requests.filter((request) => request.method === method).map(({ path, body }) => `${path} ${body}`.trim());
const press = async (name: string) => userEvent.click(await screen.findByRole("button", { name }));

it("binds the flow to what happens in a channel", async () => {
  // Holds back the answer to the POST, so that the second click of the double click below comes
  // while the first write is still running. One POST is expected.
  const added = held();
  answers["POST /api/admin/flows/f/triggers"] = { json: { trigger: trigger("new") }, after: added.until };
  const onChange = vi.fn();
  render(<FlowTriggersPanel flowId="f" flowActive={false} onChange={onChange} />);
  await screen.findByText(/^No event triggers yet/);
  expect(screen.getByText(/^Triggers only run the flow while/)).toBeTruthy();
  const events = await screen.findByRole("combobox", { name: "Event" });
  // The engine lists no events, so the choices come from the panel's own labels.
  expect(events.children).toHaveLength(7);
  await userEvent.selectOptions(events, "Task completed");
  // A prefix of blanks is trimmed to nothing, which is why the expected body has no `message`.
  await userEvent.type(screen.getByLabelText("Prefix"), "  ");
  // An event without a label and a channel without a name make the row fall back to the raw event
  // and the slug.
  triggers = [trigger("new", { event: "on_odd", channel_name: null, enabled: false })];
  await userEvent.dblClick(screen.getByRole("button", { name: "Add trigger" }));
  added.release();
  expect(await screen.findByText("on_odd")).toBeTruthy();
  expect(screen.getByText("in #frost · paused")).toBeTruthy();
  expect(sent("POST")).toEqual(['/api/admin/flows/f/triggers {"channel_id":"ch","event":"on_task_completed"}']);
  expect(onChange.mock.calls).toEqual([[0], [1]]);
});

it("asks for the consent that an old trigger lacks, and keeps it paused", async () => {
  // One of the three needs review: `agreed` has a consent, and `unread` has no hook to judge by.
  triggers = [trigger("old", { enabled: false }), trigger("agreed"), trigger("unread", { channel_slug: null })];
  answers["GET /api/channels/frost/hooks"] = {
    json: { hooks: [hook("old", { message: "Warn" }, false), hook("agreed", { consent: {} })] },
  };
  answers["POST /api/admin/flows/f/triggers"] = { json: { trigger: trigger("copy") } };
  render(<FlowTriggersPanel flowId="f" flowActive />);
  await press("Review & re-consent");
  expect(screen.getAllByText("Needs review")).toHaveLength(1);
  const confirm = screen.getByRole("button", { name: "Consent and re-create" });
  expect(confirm).toHaveProperty("disabled", true);
  await userEvent.click(await screen.findByRole("checkbox"));
  triggers = [trigger("copy", { enabled: false })];
  await userEvent.click(confirm);
  await waitFor(() => expect(screen.queryByTestId("trigger-review")).toBeNull());
  expect(JSON.parse(sent("POST")[0]?.split("triggers ")[1] ?? "")).toMatchObject({
    message: "Warn",
    consent: { consentedSpecHash: "h1" },
    conditions: { authorType: "user" },
  });
  // The old trigger was paused, so its copy has to be paused too.
  expect(sent("PUT")).toEqual(['/api/channels/frost/hooks/copy {"enabled":false}']);
  expect(sent("DELETE")).toEqual(["/api/admin/flows/f/triggers/old"]);
});

it("shows the copy beside the old trigger when neither could be removed", async () => {
  triggers = [trigger("old")];
  answers["GET /api/channels/frost/hooks"] = { json: { hooks: [hook("old", {})] } };
  answers["POST /api/admin/flows/f/triggers"] = { json: { trigger: trigger("copy") } };
  // Both removals fail, that of the old trigger and that of the copy, so two triggers remain.
  for (const id of ["old", "copy"]) answers[`DELETE /api/admin/flows/f/triggers/${id}`] = { status: 500, json: {} };
  render(<FlowTriggersPanel flowId="f" flowActive />);
  await press("Review & re-consent");
  await userEvent.click(await screen.findByRole("checkbox"));
  triggers = [trigger("old"), trigger("copy")];
  await press("Consent and re-create");
  expect(await screen.findByText(/Delete one of them in the trigger list/)).toBeTruthy();
  await waitFor(() => expect(screen.getAllByText("in #Frost")).toHaveLength(2));
  // Checked again after the reload has brought in both rows: the message must outlast it.
  expect(screen.getByText(/Delete one of them in the trigger list/)).toBeTruthy();
});

it("keeps a trigger that the engine doesn't delete, and says why", async () => {
  triggers = [trigger("stays")];
  answers["DELETE /api/admin/flows/f/triggers/stays"] = { status: 500, json: { error: "Not now" } };
  render(<FlowTriggersPanel flowId="f" flowActive />);
  await press("Delete trigger");
  expect((await screen.findByRole("alert")).textContent).toBe("Not now");
  expect(screen.getByText("in #Frost")).toBeTruthy();
});
