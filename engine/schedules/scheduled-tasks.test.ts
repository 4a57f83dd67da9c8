/*
 * Drives a whole engine over its HTTP API and checks what scheduled tasks leave behind: runs,
 * outcomes, messages and reports. A test opens a sample engine, makes tasks through a preview,
 * moves the engine's clock with passTime and reads the results back. Tests of a restart close the
 * engine and open another on the same data folder, sometimes with a different clock. Outcomes that
 * come about outside passTime are polled for, since the request that causes them may answer
 * earlier.
 */
import { expect, test, vi } from "vitest";
import { Store } from "../core/store";
import type { RunningEngine } from "../index";
import { expireApprovals, openSample, signIn, type TestClient, temporaryFolder } from "../test-client";

const tasks = "/api/user/scheduled-tasks";
const hour = 60 * 60_000;

/**
 * Makes a task in the two steps the API asks for: a preview of the wording, then the task from its
 * previewId. Fields in `wanted` come last and so replace the default agent and zone.
 */
async function schedule(client: TestClient, wanted: object) {
  const preview = await client.post(`${tasks}/preview`, {
    agentId: "agt_almanac",
    timezone: "Europe/Berlin",
    ...wanted,
  });
  // A refused preview fails here and shows its body, instead of as an undefined task later on.
  expect(preview.body).toMatchObject({ previewId: expect.any(String) });
  return (await client.post(tasks, { previewId: preview.body.previewId })).body.task;
}
const runsOf = async (client: TestClient, id: string) => (await client.get(`${tasks}/${id}/runs`)).body.runs;
const taskOf = async (client: TestClient, id: string) =>
  (await client.get(tasks)).body.tasks.find((task: { id: string }) => task.id === id);

/**
 * The high agentSpeed lets agents finish quickly; options come after it, so a test can slow them
 * down. The client belongs to the same person at each opening, which lets a test find its tasks
 * again after a restart.
 */
async function open(options = {}): Promise<[RunningEngine, TestClient]> {
  const engine = await openSample({ agentSpeed: 100_000, ...options });
  return [engine, await signIn(engine, "Jonas")];
}

test("a month of mornings passes, and each leaves a result that only its person can open", async () => {
  const [engine, jonas] = await open();
  const task = await schedule(jonas, { instructions: "forecast for tonight", schedule: "every day at 7am" });
  await engine.passTime(30 * 24 * hour);
  const runs = await runsOf(jonas, task.id);
  expect(runs).toHaveLength(30);
  expect(new Set(runs.map(({ outcome }: { outcome: string }) => outcome))).toEqual(new Set(["succeeded"]));

  // A scheduled run has two ids: its own, and the trace_id under which the agent's work is kept.
  // This route takes the latter.
  const path = `/api/user/runs/${runs[0].trace_id}`;
  const { run } = (await jonas.get(path)).body;
  expect(run).toMatchObject({ status: "completed", artifacts: [{ title: "Result" }] });
  expect((await (await signIn(engine, "Ines")).get(path)).status).toBe(404);
});

test.each([
  ["succeeded", null],
  ["failed", "Nobody answered in time."],
])(
  "a task that waits for a person is not begun again, and has %s once that is over, after a new start",
  async (outcome, reason) => {
    const dataDir = temporaryFolder();
    const [engine, jonas] = await open({ dataDir });
    const wanted = { instructions: "tell the growers", schedule: "every hour", agentId: "agt_dispatch" };
    const task = await schedule(jonas, wanted);
    await engine.passTime(2 * hour);
    // Runs come newest first. The first hour's run waits for an approval and stays open, so the
    // second hour's is written down as skipped.
    const [skipped, waiting] = await runsOf(jonas, task.id);
    expect([skipped.outcome, waiting.outcome, waiting.hold_cause]).toEqual(["skipped", "waiting", "owner_needed"]);
    expect(await jonas.post(`${tasks}/${task.id}/run`)).toMatchObject({
      status: 409,
      body: { code: "run_in_progress" },
    });
    await engine.close();
    // Only the failed case has a reason. The approvals are made to expire while the engine is
    // closed, so the next start finds them already too old.
    if (reason) {
      expireApprovals(dataDir);
    }

    const [again, admin] = await open({ dataDir });
    const boss = await signIn(again, "Maximiliane");
    const approvals = await boss.pendingApprovals();
    // The trace_id ties the approval to the scheduled run that waits for it.
    const { id } = approvals.find(({ trace_id }: { trace_id: string }) => trace_id === waiting.trace_id);
    await boss.approve(id);
    // The answer lets the work go on in the background. It must end the same scheduled run, found
    // by its id, and not begin a new one.
    await expect
      .poll(async () => (await runsOf(admin, task.id)).find((run: { id: string }) => run.id === waiting.id))
      .toMatchObject({ outcome, reason });
  },
);

test("an agent tells once a day what it did by itself, and what waits", async () => {
  const [engine, jonas] = await open();
  const path = "/api/user/agents/dispatch/duty-report";
  await schedule(jonas, { instructions: "tell the growers", schedule: "in 2 hours", agentId: "agt_dispatch" });
  await schedule(jonas, { instructions: "fail", schedule: "in 3 hours", agentId: "agt_dispatch" });
  // The report falls after both tasks and within the six hours that pass: at 10:40 this gives 15,
  // which is 4 hours 20 minutes away, while the tasks come due after 2 and 3 hours. The remainder
  // carries it over midnight, so 22 gives 3.
  const hour_utc = (new Date().getUTCHours() + 5) % 24;
  expect((await jonas.put(`${path}/settings`, { enabled: true, hour_utc })).body.settings).toEqual({
    ...{ enabled: true, hour_utc, slack: false },
  });
  await engine.passTime(6 * hour);
  const { events } = (await jonas.get("/api/user/agents/dispatch/home-conversation/events")).body;
  const reports = events.filter(({ kind }: { kind: string }) => kind === "duty_report");
  expect(reports).toHaveLength(1);
  expect(reports[0].counts).toMatchObject({ failed: 1 });
  expect(reports[0].items).toContainEqual(expect.objectContaining({ kind: "waiting_approval", reported: false }));
  const { report } = (await jonas.get(path)).body;
  // What the daily report has told is not told again: the failure counted there is gone from the
  // report asked for afterwards.
  expect(report).toMatchObject({ counts: { failed: 0 }, new_count: 0 });
});

test("a run by hand is the last one of a task that repeats; a one-off task still has its hour before it", async () => {
  const [, jonas] = await open();
  // Gives the task's last_run_at once a run by hand is over. For a one-off task begin() leaves it
  // null, because a last run would mark the task as done before its hour.
  const lastAfterRun = async (wanted: string) => {
    const { id } = await schedule(jonas, { instructions: "forecast for tonight", schedule: wanted });
    await jonas.post(`${tasks}/${id}/run`);
    await expect.poll(async () => (await runsOf(jonas, id))[0].outcome).toBe("succeeded");
    return (await taskOf(jonas, id)).last_run_at;
  };
  expect(await lastAfterRun("every day at 7am")).toEqual(expect.any(String));
  expect(await lastAfterRun("in 5 hours")).toBeNull();
});

test("three failures in a row switch a task off until it is resumed", async () => {
  const [engine, jonas] = await open();
  const task = await schedule(jonas, { instructions: "fail", schedule: "every 30 minutes" });
  await engine.passTime(5 * hour);
  // Five hours hold ten due times, but the third failure sets enabled to false and clears
  // next_run_at, so no fourth run begins.
  expect(await runsOf(jonas, task.id)).toHaveLength(3);
  expect(await taskOf(jonas, task.id)).toMatchObject({ enabled: false, disabled_reason: "failure_streak" });
  const { body } = await jonas.put(`${tasks}/${task.id}`, { enabled: true });
  expect(body.task).toMatchObject({ enabled: true, disabled_reason: null, next_run_at: expect.any(String) });
});

test("while nothing is due, nothing is read of what was ever planned", async () => {
  const [engine, jonas] = await open();
  const boss = await signIn(engine, "Maximiliane");
  await schedule(jonas, { instructions: "forecast", schedule: "every hour" });
  await jonas.put("/api/user/agents/dispatch/duty-report/settings", { enabled: true });
  const { flow } = (await boss.post("/api/admin/agents/almanac/flows", { name: "Frost" })).body;
  const daily = { schedule_kind: "daily", schedule_value: "09:00" };
  // The status is checked because a schedule that was never made would let the final check pass
  // without proving anything.
  expect((await boss.post(`/api/admin/flows/${flow.id}/schedules`, daily)).status).toBe(200);
  const { home } = (await jonas.post("/api/user/agents/almanac/home-conversation")).body;
  const wish = { goal: "Read the north slope", conversation_id: home.conversation_id, client_request_id: "a" };
  const repeat = await jonas.post("/api/user/mission-schedules", { ...wish, ...daily, timezone: "UTC" });
  expect(repeat.status).toBe(200);

  // The spy sits on the prototype, so it catches reads through `all` by any store, and still lets
  // them through. No time passes while it listens, so nothing newly comes due, and no row with a
  // next_run_at may be among the results.
  const reading = vi.spyOn(Store.prototype, "all");
  await engine.passTime(0);
  const read = JSON.stringify(reading.mock.results.map(({ value }) => value));
  reading.mockRestore();
  expect(read).not.toContain("next_run_at");
});

test("a person keeps a hundred tasks, and the history of as many that are over", async () => {
  const [, jonas] = await open();
  const path = "/api/channels/firmware/scheduled-tasks";
  const wanted = { agent_id: "agt_almanac", prompt: "forecast", schedule_kind: "interval", schedule_value: "60" };
  const add = async () => (await jonas.post(path, wanted)).body;
  const ids: string[] = [];
  // Goes on until the engine refuses. Each task is switched off as soon as it is made, which keeps
  // it from running and shows that tasks switched off count towards the limit too.
  for (;;) {
    const { task, error } = await add();
    if (!task) {
      expect(error).toBe("You have 100 tasks. Delete one first.");
      break;
    }
    ids.push(task.id);
    await jonas.put(`${tasks}/${task.id}`, { enabled: false });
  }
  for (const id of ids) await jonas.send("DELETE", `${tasks}/${id}`);
  // With the hundred before them, this makes 120 deleted tasks. The history keeps a hundred, so
  // the first one deleted has dropped out and the last of the first hundred is still listed.
  for (let more = 0; more < 20; more++) await jonas.send("DELETE", `${tasks}/${(await add()).task.id}`);
  const kept = (await jonas.get(tasks)).body.tasks.map(({ id }: { id: string }) => id);
  expect([kept.includes(ids[0]), kept.includes(ids.at(-1))]).toEqual([false, true]);
});

test("what was missed while the engine was off happens once", async () => {
  const dataDir = temporaryFolder();
  const [engine, jonas] = await open({ dataDir });
  const task = await schedule(jonas, { instructions: "forecast", schedule: "every hour" });
  await engine.close();
  const [again, later] = await open({ dataDir, clockAhead: 20.5 * hour });
  await expect.poll(async () => (await runsOf(later, task.id))[0]?.outcome).toBe("succeeded");
  const [run, ...others] = await runsOf(later, task.id);
  expect(others).toEqual([]);
  // The first run was due one hour after the start, and 20.5 hours have passed. latestTime adds
  // floor(19.5) = 19 steps to it, so the single run stands for hour 20, the latest one missed.
  expect(Date.parse(run.scheduled_for) - Date.parse(task.next_run_at)).toBe(19 * hour);
  await again.passTime(hour);
  expect(await runsOf(later, task.id)).toHaveLength(2);
});

test("a clock that was ahead for a while leaves no task waiting for that time to come", async () => {
  const dataDir = temporaryFolder();
  const [engine, jonas] = await open({ dataDir });
  const daily = await schedule(jonas, { instructions: "forecast", schedule: "every day at 7am" });
  const hourly = await schedule(jonas, { instructions: "forecast", schedule: "every 12 hours" });
  await engine.passTime(10 * 24 * hour);
  await engine.close();
  // Opened without clockAhead, this engine is back at the real time, while the saved next_run_at
  // values were worked out ten days ahead.
  const [, later] = await open({ dataDir });
  const waits = async ({ id }: { id: string }) => Date.parse((await taskOf(later, id)).next_run_at) - Date.now();
  // A day on which the clocks go back has 25 hours.
  expect(await waits(daily)).toBeLessThanOrEqual(25 * hour);
  expect(await waits(hourly)).toBeLessThanOrEqual(12 * hour);
});

test("a run that the end of the engine cut off is told as interrupted, and the task goes on", async () => {
  const dataDir = temporaryFolder();
  // At this speed the agent is still at work when the engine closes.
  const [engine, jonas] = await open({ dataDir, agentSpeed: 1 });
  const task = await schedule(jonas, { instructions: "Keep a night watch", schedule: "every hour" });
  const { runId } = (await jonas.post(`${tasks}/${task.id}/run`)).body;
  await engine.close();
  const [again, later] = await open({ dataDir });
  const [run] = await runsOf(later, task.id);
  // An interrupted run counts neither as a failure nor as a success in judge(), so a restart
  // doesn't bring a task closer to being switched off.
  expect(run).toMatchObject({ id: runId, outcome: "interrupted", reason: "The engine was stopped." });
  expect((await later.get(`/api/user/runs/${run.trace_id}`)).body.run.end_reason).toBe("interrupted");
  await again.passTime(hour);
  expect((await runsOf(later, task.id))[0].outcome).toBe("succeeded");
});

test("a reminder comes once; a preview makes one task and belongs to its author", async () => {
  const [engine, jonas] = await open();
  const wanted = { instructions: "Stand-up", agentId: "agt_almanac", mode: "notify" };
  // A reminder can't repeat, so a daily one is refused at the preview.
  expect((await jonas.post(`${tasks}/preview`, { ...wanted, schedule: "every day at 9" })).status).toBe(400);
  const { previewId } = (await jonas.post(`${tasks}/preview`, { ...wanted, schedule: "in 2 hours" })).body;
  // Both requests are under way together, as with a double click, and must get the same task.
  const made = await Promise.all([jonas.post(tasks, { previewId }), jonas.post(tasks, { previewId })]);
  const [id, same] = made.map(({ body }) => body.task.id);
  expect(same).toBe(id);
  const ines = await signIn(engine, "Ines");
  expect((await ines.post(tasks, { previewId })).body.code).toBe("preview_expired");
  expect((await ines.put(`${tasks}/${id}`, { enabled: false })).status).toBe(404);
  await engine.passTime(3 * hour);
  // A reminder needs no agent: begin() ends it at once, so there is no trace.
  expect(await runsOf(jonas, id)).toMatchObject([{ outcome: "succeeded", trace_id: null }]);
  expect(await taskOf(jonas, id)).toMatchObject({ enabled: false, next_run_at: null, disabled_reason: null });
});

test("a channel's task answers there, in its owner's name", async () => {
  const [engine, jonas] = await open();
  const task = await schedule(jonas, {
    ...{ instructions: "forecast for tonight", schedule: "tomorrow at noon", scope: { channelSlug: "firmware" } },
  });
  // Noon tomorrow is at most about 36 hours away, so two days are enough at whatever hour the test
  // runs.
  await engine.passTime(48 * hour);
  expect(await runsOf(jonas, task.id)).toMatchObject([{ outcome: "succeeded" }]);
  const { messages } = (await jonas.get("/api/channels/firmware/messages")).body;
  expect(messages.at(-1)).toMatchObject({ author_name: "Almanac", content: expect.stringContaining("Below zero") });
});

test("a new time alone is checked and kept to; a deleted task can't be run any more", async () => {
  const [engine, jonas] = await open();
  const { id } = await schedule(jonas, { instructions: "forecast", schedule: "every 12 hours" });
  expect((await jonas.put(`${tasks}/${id}`, { schedule_value: "often" })).status).toBe(400);
  // Only the value changes and the kind stays an interval, so this means every 60 minutes. In 2.5
  // hours that gives two runs, where the old 12 hours would give none.
  await jonas.put(`${tasks}/${id}`, { schedule_value: "60" });
  await engine.passTime(2.5 * hour);
  expect(await runsOf(jonas, id)).toHaveLength(2);
  await jonas.send("DELETE", `${tasks}/${id}`);
  expect(await jonas.post(`${tasks}/${id}/run`)).toMatchObject({ status: 409, body: { code: "task_changed" } });
});
