/*
 * Runs the automation dialog and its helpers against a fake engine that answers real requests.
 * Each test starts from the same table of answers, keyed by method and path, and overrides the
 * entries it cares about; `sent` then reads back what was requested. The dialog tests hold answers
 * back to fix the order in which they arrive, while the helper tests check plain values without
 * the engine. The last table goes through the outcomes of replacing a trigger by one with consent.
 */
import type { UserData } from "@shared/bridge";
import { fireEvent, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type Answering, type EngineAnswer, held, startFakeEngine } from "../../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
// Static imports are evaluated before this line, so the modules under test are imported
// dynamically below, once the address is set.
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
const { setUserData } = await import("@core");
const { AutomateEventDialog } = await import("./automate-event-dialog");
const { isHookExecution, parseRunSource } = await import("./automation-runs");
const { parseChannelHook } = await import("./channel-hook");
const { buildFlowDisclosure, sentDisclosure } = await import("./flow-disclosure");
const { recreateConsentedTrigger } = await import("./recreate-trigger");
const { automationTriggerName, buildTriggerRequest, defaultContainsFilter } = await import("./trigger-request");

const admin: UserData = { id: "u", name: "Ada", email: "a@b.example", role: "admin" };
/**
 * The type doubles as the id, so two nodes of one type share an id.
 */
const node = (type: string, data: object = {}) => ({ id: type, type, data: { ...data } });
const flowOf = (id: string, nodes: object[], status = "active") => ({
  json: { flow: { id, name: id, status, spec_hash: `hash-${id}`, nodes, edges: [] } },
});

let answers: Record<string, ReturnType<Answering>>;
// The table is rebuilt each time, so an override made by one test can't reach the next.
beforeEach(() => {
  setUserData(admin);
  // Of these agents only "al" yields options: "app" and "own" are filtered out, and "sick" has no
  // entry for its flows, so its request fails and it counts as having none. The draft "c" is
  // dropped for its status.
  answers = {
    "GET /api/admin/agents": {
      json: {
        agents: [
          { id: "al", name: "Almanac" },
          { id: "app", name: "App", source: "app" },
          { id: "own", name: "Own", restricted: true },
          { id: "sick", name: "Sick" },
        ],
      },
    },
    "GET /api/admin/agents/al/flows": {
      json: {
        flows: [
          { id: "a", name: "Ask", status: "active", spec_hash: "hash-a", nodes: "[]" },
          { id: "b", name: "Book", status: "active", spec_hash: "hash-b", nodes: "[]" },
          { id: "c", name: "Draft", status: "draft", spec_hash: "hash-c", nodes: "[]" },
        ],
      },
    },
    "GET /api/admin/flows/a": flowOf("a", [node("start"), node("message")]),
    "GET /api/admin/flows/b": flowOf("b", [node("tool_call", { tool_name: "order" })]),
    "GET /api/admin/channels": { json: { channels: [{ id: "ch", slug: "frost", name: "Frost" }] } },
  };
  // The path includes the query string, so a key must spell it out. A request without an entry
  // gets a 500, which also serves as the default failure.
  engine.answer(({ method, path }) => answers[`${method} ${path}`] ?? { status: 500, json: {} });
});
const sent = (method: string) => engine.requests.filter((request) => request.method === method);

const open = () => {
  const onClose = vi.fn();
  // The attachment tag and the stray spaces should not end up in the suggested text filter, which
  // is expected to be "Frost tonight".
  const message = { id: "m", content: "[attachment:att_1]\n\n  Frost tonight ", authorType: "user" } as never;
  render(<AutomateEventDialog channelSlug="frost" message={message} onClose={onClose} />);
  return { user: userEvent.setup(), onClose };
};
const createButton = () => screen.getByRole("button", { name: "Create automation" });

it("creates one only with the consent to what is shown, for the version that is shown", async () => {
  const late = held();
  // Held back so that the answer for "a" arrives after the one for "b", with a node whose effect
  // would be easy to spot on the card.
  answers["GET /api/admin/flows/a"] = { ...flowOf("a", [node("claude_code")]), after: late.until };
  answers["POST /api/admin/flows/b/triggers"] = { status: 409, json: { code: "consent_stale" } };
  const { user } = open();
  const flows = await screen.findByRole("combobox", { name: "Flow" });
  await screen.findByRole("option", { name: "Book (Almanac)" });
  expect(screen.getAllByRole("option").map(({ textContent }) => textContent)).toEqual([
    "Choose a flow",
    "Ask (Almanac)",
    "Book (Almanac)",
  ]);
  await user.selectOptions(flows, "a");
  await user.selectOptions(flows, "b");
  await screen.findByText("Calls tool order");
  await user.click(screen.getByRole("checkbox"));
  // The slower answer for the workflow that was chosen before.
  late.release();
  // An ignored answer leaves no trace to wait for, so a fixed pause gives it time to show up
  // wrongly.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(screen.queryByText("Starts a Claude Code session")).toBeNull();
  await user.click(createButton());
  expect((await screen.findByRole("alert")).textContent).toContain("The flow changed after you opened this dialog.");
  // The refusal leaves the tick in place.
  expect(screen.getByRole<HTMLInputElement>("checkbox").checked).toBe(true);
  // The hash and the effects must both be those of "b", the workflow on display when the box was
  // ticked.
  expect(JSON.parse(sent("POST").at(-1)?.body ?? "")).toEqual({
    channel_id: "ch",
    event: "post_message",
    name: "Automate: Book in #frost",
    consent: { consentedSpecHash: "hash-b", writes: ["Calls tool order"], egress: [] },
    conditions: { authorType: "user", content_contains: "Frost tonight" },
  });
  // The consent given for "b" must not allow creating an automation for "a".
  await user.selectOptions(flows, "a");
  expect(createButton().hasAttribute("disabled")).toBe(true);
});

it("stays open while it creates, and then shows the runs, which only channel admins can pause", async () => {
  const created = held();
  answers["POST /api/admin/flows/a/triggers"] = { json: { trigger: { id: "h1" } }, after: created.until };
  // Only the first run belongs to the new hook: "hook-h1-9" starts with "hook-h1-", whereas
  // "hook-h-9" does not and must be left out.
  answers["GET /api/admin/executions?flow_id=a&limit=100"] = {
    json: {
      executions: [
        { id: "hook-h1-9", status: "awaiting_input", created_at: "?", input_text: "x [source:#frost/m1]" },
        { id: "hook-h-9", status: "completed", created_at: "?" },
      ],
    },
  };
  // The two counters that are missing here are read as 0.
  answers["GET /api/channels/frost/hooks/h1/logs?limit=1"] = { json: { stats: { dispatched_count: 2 } } };
  answers["PUT /api/channels/frost/hooks/h1"] = { status: 403, json: {} };
  const { user, onClose } = open();
  await screen.findByRole("option", { name: "Ask (Almanac)" });
  await user.selectOptions(screen.getByRole("combobox"), "a");
  // The nodes of "a" have no effects to disclose, so the card shows its read-only sentence.
  await screen.findByText(/^Only read the triggering message/);
  await user.click(screen.getByRole("checkbox"));
  // The creation is still held, so the second click and the Escape both fall into the time while
  // it is pending.
  await user.dblClick(createButton());
  await user.keyboard("{Escape}");
  expect(onClose).not.toHaveBeenCalled();
  created.release();
  await screen.findByText("2 started · 0 skipped as duplicates · 0 blocked");
  expect(sent("POST").filter(({ path }) => path.endsWith("/a/triggers"))).toHaveLength(1);
  // The status label, the unreadable date shown as it came, and the link run together in the text
  // content.
  expect((await screen.findByTestId("automation-run-list")).textContent).toBe("Waiting for input?Open message");

  await user.click(screen.getByRole("button", { name: "Pause" }));
  await screen.findByText("Only channel admins can pause or resume this.");
  // The parent is told only after a successful write, so a refused pause leaves the state as it
  // was.
  expect(screen.getByTestId("automation-state").textContent).toBe("Active");
  answers["PUT /api/channels/frost/hooks/h1"] = { json: {} };
  await user.click(screen.getByRole("button", { name: "Pause" }));
  const resume = await screen.findByRole("button", { name: "Resume" });
  answers["DELETE /api/admin/flows/a/triggers/h1"] = { json: {} };
  await user.click(screen.getByRole("button", { name: "Delete" }));
  const confirm = screen.getByRole("button", { name: "Delete automation" });
  // The second press of a double click on what stood there before.
  for (const button of [resume, confirm]) {
    // A detail of 2 marks the second press of a double click. A write would disable the buttons,
    // so a button that is still enabled shows that none began.
    fireEvent.click(button, { detail: 2 });
    expect(button.hasAttribute("disabled")).toBe(false);
  }
  await user.click(confirm);
  await waitFor(() => expect(onClose).toHaveBeenCalled());
});

it("discloses all that a workflow does to others, and sends what the engine keeps of it", () => {
  const requests = Array.from({ length: 60 }, (_, index) =>
    node("http_request", { url: `https://x.example/${index}` }),
  );
  const long = node("http_request", { method: "post", url: `https://${"x".repeat(300)}` });
  // The blank address sits inside a branch, so its line also proves that branches are searched.
  // The 60 requests are passed twice to show that equal lines are listed once.
  const whole = buildFlowDisclosure([
    node("parallel", { branches: [{ type: "http_request", url: " " }, { type: "post_message" }] }),
    long,
    ...requests,
    ...requests,
    node("ask_user", { channel_id: "ch" }),
    node("ask_user", { channel_id: " " }),
    node("post_message"),
    node("create_task", { title: "" }),
    node("expression_branch"),
  ]);
  expect(whole.writes).toEqual(["Posts a message to a channel", "Creates a task"]);
  // One request from the branch, the long one and 60 distinct addresses make 62.
  expect([whole.egress.length, whole.egress[0]]).toEqual([62, "GET (URL set at run time)"]);
  const { egress } = sentDisclosure(whole);
  // What is sent is capped at 50 lines of 200 characters, the ellipsis included; the full
  // disclosure keeps all 62.
  expect([egress.length, egress[1]?.length, egress[1]?.at(-1)]).toEqual([50, 200, "…"]);
});

it("asks the engine for the filters that hold for its event", () => {
  const input = {
    channelId: "ch",
    objective: " ",
    contentContains: "",
    specHash: "h",
    disclosure: { writes: [], egress: [] },
  };
  // Conditions carried over from an existing hook, which the input may override depending on the
  // event.
  const baseConditions = { authorType: ["agent"], content_contains: "old" };
  expect(buildTriggerRequest({ ...input, baseConditions })).toMatchObject({
    name: "Automation",
    conditions: { authorType: "user" },
  });
  // An emptied text filter removes the old one instead of letting "old" through.
  expect(buildTriggerRequest({ ...input, baseConditions }).conditions).not.toHaveProperty("content_contains");
  const idle = buildTriggerRequest({ ...input, event: "on_idle" });
  // With a blank objective and no base conditions, neither a message nor conditions are sent.
  expect(Object.keys(idle)).toEqual(["channel_id", "event", "name", "consent"]);
  // For this event the base conditions pass through untouched, the agent author type included.
  expect(buildTriggerRequest({ ...input, event: "on_idle", baseConditions }).conditions).toEqual(baseConditions);
  expect(automationTriggerName("x".repeat(150), "frost")).toHaveLength(120);
});

it("reads what hooks and runs say of themselves", () => {
  // The string "true" does not count as enabled, and an array or broken JSON is read as an empty
  // object.
  expect(parseChannelHook({ enabled: "true", conditions: "[1]", action_config: "{" })).toEqual({
    ...{ consented: false, conditions: {}, message: "", enabled: false, unsupported: false },
  });
  // The number 1 counts as enabled, an empty consent object as consent, and the unknown condition
  // "x" makes the hook unsupported.
  const known = parseChannelHook({ enabled: 1, conditions: '{"x":1}', action_config: '{"consent":{},"message":"Go"}' });
  expect(known).toMatchObject({ consented: true, message: "Go", enabled: true, unsupported: true });
  // Characters outside letters, digits, "_" and "-" are dropped from the hook id before comparing,
  // so "a.b" looks for "hook-ab-".
  expect([isHookExecution("hook-a-b-1", "a"), isHookExecution("hook-ab-1", "a.b")]).toEqual([true, true]);
  // The last of the two tags wins, its case does not matter, and the slug comes out in lower case.
  expect(parseRunSource("x [source:#office/cm_1] [SOURCE: #Frost-1/cm_9]")).toEqual({
    slug: "frost-1",
    messageId: "cm_9",
  });
  expect(parseRunSource("[source:#-x]")).toBeNull();
  expect(defaultContainsFilter("[attachment:att_a]")).toBe("");
});

/**
 * The old trigger is paused, so its copy has to be paused as well before the old one goes.
 */
const trigger = {
  ...{ id: "old", event: "post_message", channel_id: "ch", channel_slug: "frost", channel_name: "Frost" },
  ...{ enabled: false, name: "Night" },
};
const hook = { consented: false, conditions: {}, message: "", enabled: false, unsupported: false };
const info = { specHash: "h", disclosure: { writes: [], egress: [] } };
const refused: EngineAnswer = { status: 500, json: {} };
/**
 * Ids are enough, since the other fields of a trigger have fallbacks when parsed.
 */
const list = (...ids: string[]) => ({ json: { triggers: ids.map((id) => ({ id })), events: [] } });

// Each row gives a title, the answers that differ from success, a text expected in the new id or
// the error message, and optionally the number of deletions. With "drop" no answer arrives, so the
// list decides: if only "new" is listed, one deletion was enough; if "old" is still there, a
// second one removes the copy; if the list fails too, both are left.
it.each<[string, Record<string, ReturnType<Answering>>, string, number?]>([
  ["replaces it", {}, "new"],
  ["takes one that is gone for deleted", { "DELETE old": { status: 404, json: {} } }, "new"],
  ["undoes the copy when the old one stays", { "DELETE old": refused }, "so nothing was changed"],
  ["says that two are left", { "DELETE old": refused, "DELETE new": refused }, "Delete one of them"],
  ["keeps it paused or changes nothing", { "PUT new": refused }, "Could not keep the trigger paused, so nothing"],
  ["keeps the copy when only the answer was lost", { "DELETE old": "drop", list: list("new") }, "new", 1],
  ["undoes it when the old one is still listed", { "DELETE old": "drop", list: list("old") }, "nothing was changed", 2],
  ["leaves both when nobody can tell", { "DELETE old": "drop", list: refused }, "Delete one of them", 1],
])("gives a trigger consent: %s", async (_, changes, outcome, deletions) => {
  const path = "/api/admin/flows/f/triggers";
  answers[`POST ${path}`] = { json: { trigger: { id: "new" } } };
  answers["PUT /api/channels/frost/hooks/new"] = changes["PUT new"] ?? { json: {} };
  for (const id of ["old", "new"]) answers[`DELETE ${path}/${id}`] = changes[`DELETE ${id}`] ?? { json: {} };
  if (changes["list"]) answers[`GET ${path}`] = changes["list"];
  // An error is turned into its message, so that success and failure can be compared in the same
  // way.
  const result = await recreateConsentedTrigger("f", trigger, hook, info).catch((error: Error) => error.message);
  expect(result).toContain(outcome);
  if (deletions) expect(sent("DELETE")).toHaveLength(deletions);
});
