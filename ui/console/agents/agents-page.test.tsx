/*
 * Drives the whole agents page in a simulated browser against a fake engine, and checks both what
 * is shown and what was sent. Each test changes entries in `answers`, which is looked up again for
 * every request, so an answer can change in the middle of a test. Most of them open the access
 * dialog through openAccess and then compare the PUT requests with what should have changed.
 */
import { render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
// The address has to be in place before the modules that use the engine are loaded. Static imports
// would be evaluated ahead of this line, which is why the ones below are awaited.
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
const { setUserData } = await import("@core");
const { AgentsPage } = await import("./agents-page");
const { readBudget } = await import("./agent-access-dialog");

/**
 * Restricted and without a limit, so a save that leaves both alone sends nothing for the agent
 * itself.
 */
const almanac = { id: "al", name: "almanac", slug: "almanac", status: "active", restricted: 1 };
/**
 * Its adapter type is not one the page knows, and it has no status or slug.
 */
const solder = { id: "so", name: "solder", adapter_type: "python_sdk" };
const users = [
  { id: "bo", name: "Bo", email: "bo@b.example" },
  { id: "cy", name: "Cy", email: "cy@b.example" },
];
const request = { id: "r1", agent_id: "al", user_id: "cy", user_name: "Cy", note: "For the probes" };

let answers: Record<string, EngineAnswer> = {};
beforeEach(() => {
  setUserData({ id: "u", name: "Ada", email: "a@b.example", role: "admin" });
  answers = {
    "GET /api/admin/agents": { json: { agents: [almanac, solder] } },
    "GET /api/admin/users": { json: { users } },
    "GET /api/admin/groups": { json: { groups: [{ id: "g1", name: "Field" }] } },
    "GET /api/admin/agents/al/users": { json: { users: [{ id: "bo" }] } },
    "GET /api/admin/agents/al/groups": { json: { groups: [] } },
    "GET /api/admin/audit-log?entityType=agent&entityId=al&limit=12": { json: { events: [] } },
    "GET /api/admin/agent-access-requests?status=pending": {
      json: { requests: [request, { ...request, id: "r2", agent_id: "so" }] },
    },
  };
  // A GET without an entry fails, so a forgotten answer shows up as a load error. Other methods
  // succeed by default, so a test names only the writes it wants refused.
  engine.answer(({ method, path }) => answers[`${method} ${path}`] ?? { status: method === "GET" ? 500 : 200 });
});
/**
 * Gives path and decoded body in the order of arrival. An empty body stays as it is, since
 * JSON.parse would throw on it.
 */
const sent = (method: string) =>
  engine.requests.filter((one) => one.method === method).map(({ path, body }) => [path, body && JSON.parse(body)]);

async function openAccess() {
  const user = userEvent.setup();
  const card = within(await screen.findByRole("listitem", { name: "almanac" }));
  await user.click(card.getByRole("button", { name: "Access" }));
  const dialog = within(await screen.findByRole("dialog"));
  const save = dialog.getByRole("button", { name: "Save access" });
  // Save is disabled at first. Waiting for it keeps the tests from acting on a dialog that is
  // still loading.
  await waitFor(() => expect(save).toHaveProperty("disabled", false));
  return { user, dialog, save };
}

it("lets those in whom an administrator approves, once the engine has agreed", async () => {
  answers["POST /api/admin/agent-access-requests/r1/approve"] = { status: 500, json: { error: "Not now." } };
  render(<AgentsPage />);
  const { user, dialog, save } = await openAccess();
  // getByRole throws on more than one match, so this also proves that request r2, which belongs to
  // the other agent, is not offered here.
  await user.click(dialog.getByRole("button", { name: "Approve" }));
  expect(await dialog.findByText("Not now.")).toBeTruthy();
  // After the refusal the count is still one: the person is not ticked before the engine agrees.
  expect(dialog.getByText(/^1 user\(s\) allowed/)).toBeTruthy();
  answers["POST /api/admin/agent-access-requests/r1/approve"] = {};
  await user.click(dialog.getByRole("button", { name: "Approve" }));
  expect(await dialog.findByText(/^2 user\(s\) allowed/)).toBeTruthy();
  await user.click(dialog.getByRole("button", { name: "Field" }));
  await user.type(dialog.getByRole("spinbutton"), "12.50");
  await user.click(save);
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  // Order matters here: agent, users, groups. "12.50" is sent as the number 12.5, and `restricted`
  // is missing because it did not change.
  expect(sent("PUT")).toEqual([
    ["/api/admin/agents/al", { monthly_spend_limit_usd: 12.5 }],
    ["/api/admin/agents/al/users", { userIds: ["bo", "cy"] }],
    ["/api/admin/agents/al/groups", { groupIds: ["g1"] }],
  ]);
});

it("locks nobody out whom it could not list", async () => {
  answers["GET /api/admin/agents/al/users"] = { status: 500 };
  render(<AgentsPage />);
  const { user, dialog, save } = await openAccess();
  expect(dialog.getByText("Could not load the allowed users. They stay as they are.")).toBeTruthy();
  // The approval itself succeeds, but with no list loaded there is nothing to add the person to.
  // Sending a list with only "cy" would remove everybody else.
  await user.click(dialog.getByRole("button", { name: "Approve" }));
  await waitFor(() => expect(dialog.queryByRole("button", { name: "Approve" })).toBeNull());
  await user.click(save);
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  expect(sent("PUT")).toEqual([]);
});

it("gives nothing back that another administrator has taken since the page was opened", async () => {
  const listOf = (agent: object) => ({ json: { agents: [{ ...almanac, ...agent }, solder] } });
  answers["GET /api/admin/agents"] = listOf({ restricted: 0, monthly_spend_limit_usd: 900 });
  render(<AgentsPage />);
  await screen.findByRole("listitem", { name: "almanac" });
  // The engine's answer changes after the cards are drawn. The 20 expected in the field below
  // shows that the dialog does not rely on the 900 the page loaded.
  answers["GET /api/admin/agents"] = listOf({ restricted: 1, monthly_spend_limit_usd: 20 });
  const { user, dialog, save } = await openAccess();
  expect(dialog.getByRole("spinbutton")).toHaveProperty("value", "20");
  await user.click(dialog.getByRole("checkbox", { name: /^Cy/ }));
  // A second change, this time between opening the dialog and saving it: "bo" is gone and "dee"
  // has come.
  answers["GET /api/admin/agents/al/users"] = { json: { users: [{ id: "dee" }] } };
  await user.click(save);
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  // "bo" was stored when the dialog opened but is not sent back, "dee" stays and "cy" is added. No
  // PUT goes to the agent itself, since its limit and restriction match the newer values.
  expect(sent("PUT")).toEqual([["/api/admin/agents/al/users", { userIds: ["dee", "cy"] }]]);
});

// Null is no limit and undefined is input that cannot be saved. A number field reports "" for text
// it cannot read, so the flag is what tells the first row from the last.
it.each([
  ["", false, null],
  ["0", false, 0],
  ["12.50", false, 12.5],
  ["-5", false, undefined],
  ["", true, undefined],
])("reads the budget %j (unreadable: %s) as %s", (text, isUnreadable, budget) => {
  expect(readBudget(text, isUnreadable)).toBe(budget);
});

it("archives an agent only after a yes and a success", async () => {
  // The first attempt is refused. The question must stay open with the reason, so that the same
  // button can be pressed again.
  answers["DELETE /api/admin/agents/so"] = { status: 409, json: { error: "It is at work." } };
  render(<AgentsPage />);
  const user = userEvent.setup();
  const card = within(await screen.findByRole("listitem", { name: "solder" }));
  // "python_sdk" is shown as "direct_llm", the label for adapter types outside the known ones.
  expect(card.getByText("direct_llm")).toBeTruthy();
  await user.click(card.getByRole("button", { name: "Archive" }));
  const question = within(await screen.findByRole("dialog"));
  await user.click(question.getByRole("button", { name: "Archive" }));
  expect(await question.findByText("It is at work.")).toBeTruthy();
  answers["DELETE /api/admin/agents/so"] = {};
  await user.click(question.getByRole("button", { name: "Archive" }));
  await waitFor(() => expect(screen.queryByRole("listitem", { name: "solder" })).toBeNull());
});
