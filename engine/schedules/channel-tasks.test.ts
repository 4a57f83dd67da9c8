/*
 * Runs scheduled tasks end to end through the HTTP routes of a sample engine whose clock the tests
 * move by hand. Most tests plan a daily task as Ines, change something as her or as the admin
 * Maximiliane, let time pass and look at the task or at the approvals that wait. They cover who
 * may change a task, when it stops by itself, which input is refused, and how far a lasting
 * permission reaches. Every test opens its own engine, so none sees the tasks of another.
 */
import { expect, test } from "vitest";
import type { AgentMind } from "../agents/agent-mind";
import type { RunningEngine } from "../index";
import { openSample, signIn, type TestClient } from "../test-client";

const tasks = "/api/channels/field-support/scheduled-tasks";
/**
 * In milliseconds, as `passTime` is given it.
 */
const hour = 60 * 60_000;
/**
 * A body that lacks only something to do. Each test adds a prompt or overrides fields, and the
 * time zone is UTC unless one is named.
 */
const daily = { agent_id: "agt_dispatch", schedule_kind: "daily", schedule_value: "07:00" };

/**
 * Gives the engine, then the admin, then the member who owns the tasks in these tests.
 */
async function open(): Promise<[RunningEngine, TestClient, TestClient]> {
  const engine = await openSample({ agentSpeed: 100_000 });
  return [engine, await signIn(engine, "Maximiliane"), await signIn(engine, "Ines")];
}

test("a channel's scheduled task is listed there, and only its owner and admins change it", async () => {
  const [engine, boss, ines] = await open();
  // The sample may already have tasks here, so the end of the test compares with this number and
  // not with zero.
  const known = (await ines.get(tasks)).body.tasks.length;
  // Unsorted and with a duplicate on purpose: the task has to come back with `"1,5"`.
  const wanted = { ...daily, prompt: "who is on call?", timezone: "Europe/Berlin", weekdays: [5, 1, 1] };
  const { task } = (await ines.post(tasks, wanted)).body;
  expect(task).toMatchObject({ weekdays: "1,5", timezone: "Europe/Berlin", enabled: true, scope: "channel" });
  const list = async () => (await ines.get(tasks)).body;
  expect(await list()).toMatchObject({ features: { weekdays: true } });
  expect((await list()).tasks.at(-1)).toEqual(task);

  const wim = await signIn(engine, "Wim");
  const one = `${tasks}/${task.id}`;
  // Wim can read the channel, so he gets a 403 from the check on the task and not a 404 from the
  // one on the channel.
  expect(await wim.put(one, { enabled: false })).toMatchObject({ status: 403, body: { code: "not_task_owner" } });
  expect((await wim.get(`${one}/grants`)).status).toBe(403);
  expect((await boss.put(one, { enabled: false })).body.task).toMatchObject({ enabled: false, next_run_at: null });
  // Even an admin doesn't reach a task through the path of another channel.
  expect((await boss.put(`/api/channels/firmware/scheduled-tasks/${task.id}`, { enabled: true })).status).toBe(404);
  await ines.send("DELETE", one);
  expect((await list()).tasks).toHaveLength(known);
  // A deleted task is gone for its owner too, although she could run it before.
  expect((await ines.post(`${one}/run`)).status).toBe(404);
});

test("nobody has an agent work in somebody else's name by changing what their task says", async () => {
  const [, boss, ines] = await open();
  const { task } = (await ines.post(tasks, { ...daily, prompt: "who is on call?" })).body;
  // Sends the prompt together with the switch, as a form that posts all its fields would.
  const change = (prompt: string) => boss.put(`/api/user/scheduled-tasks/${task.id}`, { prompt, enabled: false });
  expect(await change("what is on my list?")).toMatchObject({ status: 403, body: { code: "not_task_owner" } });
  // With the prompt unchanged the same request passes, so it is the new wording that is refused
  // and not the presence of the field.
  expect((await change(task.prompt)).body.task).toMatchObject({ prompt: task.prompt, enabled: false });
});

test("an agent that was taken out of the channel says nothing more there by itself", async () => {
  const [engine, boss, ines] = await open();
  const { task } = (await ines.post(tasks, { ...daily, prompt: "who is on call?" })).body;
  // Removing the agent must switch the task off at once, before any run is due.
  await boss.send("DELETE", "/api/channels/field-support/members/agt_dispatch");
  const known = async () => (await ines.get(tasks)).body.tasks.find(({ id }: { id: string }) => id === task.id);
  expect(await known()).toMatchObject({ enabled: false, next_run_at: null });
  // More than a day, so 07:00 has come round at least once and a task still planned would have a
  // `last_run_at`.
  await engine.passTime(25 * hour);
  expect(await known()).toMatchObject({ last_run_at: null });
});

test("whoever starts a task that can't begin is told why", async () => {
  const [engine, boss, ines] = await open();
  const { task } = (await ines.post(tasks, { ...daily, prompt: "who is on call?" })).body;
  const { users } = (await boss.get("/api/admin/users")).body;
  const { id } = users.find(({ name }: { name: string }) => name.startsWith("Ines"));
  // The owner's account is disabled, not the task, so the task stays enabled until its runs fail.
  await boss.put(`/api/admin/users/${id}`, { status: "disabled" });
  const error = "The person whose task it is has no active account.";
  // The run is started by the admin, yet it fails because of the owner, in whose name the agent
  // works.
  expect(await boss.post(`${tasks}/${task.id}/run`)).toMatchObject({ status: 502, body: { error } });
  // And nobody is told of it day after day.
  await engine.passTime(72 * hour);
  // Three daily times have passed. The failures have switched the task off, and the reason stays
  // readable in `last_error`.
  const known = (await boss.get(tasks)).body.tasks.find(({ id }: { id: string }) => id === task.id);
  expect(known).toMatchObject({ enabled: false, disabled_reason: "failure_streak", last_error: error });
});

// Each row spoils one thing in a body that is otherwise valid. `undefined` removes the prompt,
// since JSON leaves such fields out.
test.each([
  ["an interval of millions of years", { schedule_kind: "interval", schedule_value: "9".repeat(15) }],
  ["an interval of 14 minutes", { schedule_kind: "interval", schedule_value: "14" }],
  ["a time that has passed", { schedule_kind: "once", schedule_value: "2020-01-01T00:00:00.000Z" }],
  ["nothing to do", { prompt: undefined }],
  ["an unknown skill", { prompt: undefined, skill_id: "none" }],
  ["an unknown zone", { timezone: "Europe/Halmwetter" }],
])("%s makes no task", async (_, fault) => {
  const [, , ines] = await open();
  expect((await ines.post(tasks, { ...daily, prompt: "who is on call?", ...fault })).status).toBe(400);
});

test("what is allowed for a task is not asked again, until it is revoked or the task says something else", async () => {
  const [engine, boss, ines] = await open();
  const { task } = (await ines.post(tasks, { ...daily, prompt: "tell the growers" })).body;
  // Narrowed to this task, because the sample has approvals of its own that wait.
  const waiting = async () => {
    const approvals = await boss.pendingApprovals();
    return approvals.filter(({ task_id }: { task_id?: string }) => task_id === task.id);
  };
  const grants = async () => (await ines.get(`${tasks}/${task.id}/grants`)).body.grants;
  // Any 24 hours contain 07:00 UTC exactly once, so one run has asked by now.
  await engine.passTime(24 * hour);
  const [asked] = await waiting();
  expect(asked.decision_scopes).toContain("always_task");
  await boss.approve(asked.id, { decision_scope: "always_task" });
  const [grant] = await grants();
  expect(grant).toMatchObject({ tool_name: "send_sms", target_arg: "target", revoked_at: null });
  expect(grant.granted_by).toContain("Maximiliane");
  // Two more runs, and neither may leave an approval behind.
  await engine.passTime(48 * hour);
  expect(await waiting()).toEqual([]);

  const revoke = () => ines.send("DELETE", `${tasks}/${task.id}/grants/${grant.id}`);
  // The second attempt finds nothing left to revoke.
  expect([(await revoke()).status, (await revoke()).status]).toEqual([200, 404]);
  await engine.passTime(24 * hour);
  // With the grant gone the next run has to ask again, which also gives the test a second grant to
  // lose.
  const [again] = await waiting();
  await boss.approve(again.id, { decision_scope: "always_task" });
  await ines.put(`/api/user/scheduled-tasks/${task.id}`, { prompt: "warn the growers" });
  // The first grant was revoked by hand and the second by the new prompt: a permission holds for
  // the words it was given for.
  expect((await grants()).every(({ revoked_at }: { revoked_at: string | null }) => revoked_at)).toBe(true);
});

test("what is allowed on a connected server is the one tool that was asked for, not all that are reached the same way", async () => {
  // Changed later in the test. The mind reads it anew at each run, so one task can first call one
  // tool and then another.
  let call = { server: "crm", tool: "read_note", target: "note-1" };
  const mind: AgentMind = {
    async answer({ occasion }, stage) {
      if (occasion.kind === "message") await stage.callTool("invoke_mcp_tool", call);
      stage.write("Done.");
    },
  };
  const engine = await openSample({ agentSpeed: 100_000, mind });
  const [boss, ines] = [await signIn(engine, "Maximiliane"), await signIn(engine, "Ines")];
  const { task } = (await ines.post(tasks, { ...daily, prompt: "read the note" })).body;
  const waiting = async () =>
    (await boss.pendingApprovals()).filter(({ task_id }: { task_id?: string }) => task_id === task.id);
  await engine.passTime(24 * hour);
  const [asked] = await waiting();
  await boss.approve(asked.id, { decision_scope: "always_task" });
  await engine.passTime(24 * hour);
  expect(await waiting()).toEqual([]);
  // Still `invoke_mcp_tool` from the engine's side, but with another server and tool inside. A
  // grant tied only to the outer name would let it through.
  call = { ...call, server: "bank", tool: "send_money" };
  await engine.passTime(24 * hour);
  expect(await waiting()).toMatchObject([{ tool_args: call }]);
});
