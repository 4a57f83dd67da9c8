/*
 * Drives the list of scheduled tasks through the rendered page against a fake engine. Each test
 * hands `open` a function that answers the requests it cares about; the others get the list of
 * tasks. Answers can be held back, which lets a test look at the page, or change something else,
 * between a request and its answer. Most of the cases are about what remains on the page when the
 * engine refuses or somebody else was faster.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { cleanup, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, afterEach, expect, it } from "vitest";
import {
  type EngineAnswer,
  type EngineRequest,
  held,
  startFakeEngine,
} from "../../../../core/session/testing/fake-engine";
import type { ChannelMember } from "../../../record";

const engine = await startFakeEngine();
// Has to come before the component is loaded, hence the dynamic imports below: static ones would
// run first, and a module that reads the address while loading would miss it.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { ChannelScheduledTasks } = await import("./channel-scheduled-tasks");
const user = await import("../../../../core/session/user-auth");
afterAll(engine.stop);
// Rows left from one test would otherwise be found by the queries of the next.
afterEach(cleanup);

const agent: ChannelMember = {
  member_id: "a1",
  member_type: "agent",
  role: "member",
  name: "Almanac",
  slug: "almanac",
};
/**
 * `fields` is spread last and so wins. By default a task belongs to "me", the id of the user whom
 * `open` signs in.
 */
const taskOf = (id: string, fields: object = {}) => ({
  ...{ id, agent_id: "a1", prompt: `Do ${id}`, schedule_kind: "daily", schedule_value: "07:00", enabled: 1 },
  ...{ created_by: "me", ...fields },
});

function open(answer: (request: EngineRequest) => EngineAnswer | undefined, tasks = [taskOf("one"), taskOf("two")]) {
  // A plain user who is not among the members, so the right to change a task rests on having
  // created it.
  user.setUserData({ id: "me", name: "Ines", email: "ines@weather.example", role: "user" });
  // Answers whatever the test leaves undefined, regardless of method and path. The array is looked
  // at on each request, so a test that changes it changes the next load.
  engine.answer((request) => answer(request) ?? { json: { tasks, features: { weekdays: true } } });
  const guest = { ...agent, member_id: "a2", name: "Weather frog", slug: "frog" };
  render(<ChannelScheduledTasks channelSlug="lab" members={[agent, guest]} />);
}
/**
 * Waits for the prompt to appear, then limits the queries to its list item, since each row has
 * buttons of the same names.
 */
const row = async (id: string) => within((await screen.findByText(`Do ${id}`)).closest("li") ?? document.body);

it("puts back only the row whose delete was refused, at its place", async () => {
  // Keeps the refusal back until the third task exists, so the delete is still open while the list
  // changes.
  const refusal = held();
  open(({ method }) => {
    if (method === "DELETE") return { status: 403, json: { code: "not_task_owner" }, after: refusal.until };
    return method === "POST" ? { json: { task: taskOf("three") } } : undefined;
  });
  await userEvent.click((await row("one")).getByRole("button", { name: "Delete" }));
  const question = await screen.findByRole("dialog", { name: "Delete scheduled task for Almanac?" });
  await userEvent.click(within(question).getByRole("button", { name: "Delete" }));
  // The row goes before the engine has answered.
  await waitFor(() => expect(screen.queryByText("Do one")).toBeNull());

  await userEvent.selectOptions(screen.getByRole("combobox", { name: "Agent" }), "Almanac");
  await userEvent.type(screen.getByRole("textbox", { name: "Prompt" }), "Do three");
  await userEvent.click(screen.getByRole("button", { name: "Create task" }));
  await screen.findByText("Do three");
  refusal.release();
  await screen.findByText("Only the task owner or a channel admin can change this scheduled task.");
  // Putting back the whole list from before the delete would lose "Do three", and appending the
  // refused row would place it last.
  expect(screen.getAllByText(/^Do /).map(({ textContent }) => textContent)).toEqual(["Do one", "Do two", "Do three"]);
});

// The refused delete must leave the reloaded row standing, the accepted one must take it away
// although the reload brought it back.
it.each([
  { answer: { status: 403 }, left: 1 },
  { answer: { json: {} }, left: 0 },
])("has a task $left× that was loaded again during its deletion", async ({ answer, left }) => {
  const deletion = held();
  open(({ method }) => {
    if (method === "DELETE") return { ...answer, after: deletion.until };
    // Somebody else has deleted it, so the list is loaded again.
    return method === "PUT" ? { status: 404 } : undefined;
  });
  await userEvent.click((await row("one")).getByRole("button", { name: "Delete" }));
  const question = await screen.findByRole("dialog", { name: "Delete scheduled task for Almanac?" });
  await userEvent.click(within(question).getByRole("button", { name: "Delete" }));
  await waitFor(() => expect(screen.queryByText("Do one")).toBeNull());
  // The 404 to this switch causes the reload. The fake list still holds "one", so its row returns
  // while its delete is pending.
  await userEvent.click((await row("two")).getByRole("switch"));
  await screen.findByText("Do one");

  deletion.release();
  // After a refusal the row is already there and the count below would hold at once. Waiting for
  // the message first makes sure that the answer has been dealt with.
  if (left) await screen.findByText(/^Not allowed/);
  await waitFor(() => expect(screen.queryAllByText("Do one")).toHaveLength(left));
});

it("shows a switch at once and takes it back when the engine refuses", async () => {
  const refusal = held();
  open(({ method }) => (method === "PUT" ? { status: 409, after: refusal.until } : undefined));
  const knob = (await row("two")).getByRole("switch");
  await userEvent.click(knob);
  // Checked while the refusal is still held, so the new state cannot come from an answer.
  expect(knob.getAttribute("aria-checked")).toBe("false");
  refusal.release();
  expect(await screen.findByText("This task changed. Refresh and try again.")).toBeTruthy();
  expect(knob.getAttribute("aria-checked")).toBe("true");
});

it("takes away a task that somebody else has deleted, and says so", async () => {
  const tasks = [taskOf("one"), taskOf("two")];
  open(({ method }) => (method === "PUT" ? { status: 404 } : undefined), tasks);
  const knob = (await row("one")).getByRole("switch");
  // Comes after the row was found, or it would not be there to click. The reload after the 404
  // then gets just "two".
  tasks.shift();
  await userEvent.click(knob);
  await waitFor(() => expect(screen.queryByText("Do one")).toBeNull());
  expect(screen.getByText("Scheduled task not found.")).toBeTruthy();
});

it("tells others who may change a task, and says when a run was not taken", async () => {
  // The first task belongs to somebody else and shows the note and the locked switch; the second
  // is the user's own, so its run can be started.
  open(
    ({ method }) => (method === "POST" ? { json: { accepted: false } } : undefined),
    [taskOf("one", { created_by: "somebody" }), taskOf("two")],
  );
  const other = await row("one");
  expect(other.getByTestId("not-owner-note")).toBeTruthy();
  expect(other.getByRole("switch")).toHaveProperty("disabled", true);
  // The engine answers without an error status here: the refusal stands in `accepted` alone.
  await userEvent.click((await row("two")).getByRole("button", { name: "Run now" }));
  expect((await screen.findByTestId("run-now-result")).textContent).toBe("The run was not accepted.");
});

it("reads the grants again after a refused revoke, and keeps saying why", async () => {
  const grant = (id: string, revoked_at: string | null) => ({
    ...{ id, tool_name: "send_sms", target_arg: "target", target_value: id, granted_by: "Jonas", revoked_at },
    created_at: "2026-03-04T12:00:00Z",
  });
  // Turns true with the delete even though that is answered with 404, as if somebody else had
  // revoked the grant just before. The next read then lists it as revoked.
  let isRevoked = false;
  open(({ method, path }) => {
    if (method === "DELETE") {
      isRevoked = true;
      return { status: 404 };
    }
    // The last entry lacks an id and the other fields. It must not be counted: the page first
    // shows one grant and one hidden, later none and two hidden.
    const grants = [
      grant("growers", isRevoked ? "2026-03-05" : null),
      grant("press", "2026-03-05"),
      { tool_name: "x" },
    ];
    return path.endsWith("/grants") ? { json: { grants } } : undefined;
  });
  const one = await row("one");
  await userEvent.click(one.getByRole("button", { name: /Standing grants/ }));
  expect(await one.findByText("send_sms on target=growers")).toBeTruthy();
  expect(one.getByText("1 revoked grant hidden.")).toBeTruthy();
  await userEvent.click(one.getByRole("button", { name: "Revoke" }));
  await userEvent.click(one.getByRole("button", { name: "Confirm revoke" }));
  expect(await one.findByText("2 revoked grants hidden.")).toBeTruthy();
  // The reason still stands after the grants were read again, which the count above has just
  // shown.
  expect(one.getByRole("alert").textContent).toBe("Grant not found or already revoked.");
  expect(one.getByRole("button", { name: /Standing grants \(0\)/ })).toBeTruthy();
});

it("offers no agent from outside: one hears only who mentions it", async () => {
  const agents = [{ agentId: "a2", slug: "frog" }];
  open(({ path }) => (path.includes("/external-agents") ? { json: { agents } } : undefined));
  const choice = screen.getByRole("combobox", { name: "Agent" });
  // The text of a select is that of its options in a row, so this also proves that the frog is
  // missing. It is tried again until the answer about outside agents has arrived.
  await waitFor(() => expect(choice.textContent).toBe("— Select agent —Almanac"));
});
