/*
 * Tests the requests, error texts, labels, edit form and alerts of scheduled tasks against a fake
 * engine and a fake host. Both fakes are in place before the code under test is imported, and a
 * test sets the engine's answer just before it makes a call. Each test begins with empty storage
 * and a signed-in user. The builders for tasks and runs go through the real parsers, so the tests
 * handle records in the form that the parsers give them.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost, tokenOf } from "../../core/session/testing/fake-host";

const engine = await startFakeEngine();
// The address has to be set before the modules load. Static imports would run ahead of this line,
// hence the dynamic ones below.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const notifyScheduled = vi.fn(async () => ({ ok: true as const }));
installFakeHost({ notifyScheduled });
const client = await import("./scheduled-client");
const { scheduledErrorText } = await import("./scheduled-errors");
const { parseScheduledRun, parseScheduledTask } = await import("./scheduled-records");
const texts = await import("./scheduled-texts");
const form = await import("./schedule-form");
const alerts = await import("./scheduled-alerts");
const { alertsToNotify, readAlertsStore, unreadScheduledAlerts } = await import("./alerts-store");
const user = await import("../../core/session/user-auth");
afterAll(engine.stop);

beforeEach(() => {
  localStorage.clear();
  user.clearUserAuth();
  // An expiry of 4e9 seconds lies in the year 2096, so the token stays valid while the tests run.
  user.setUserToken(tokenOf({ exp: 4e9 }));
  user.setUserData({ id: "usr_1", name: "Ines", email: "ines@weather.example", role: "user" });
  // The mock is shared by the whole file; without this, calls from one test would count in the
  // next.
  notifyScheduled.mockClear();
});

/**
 * The given fields come last and override the defaults. A record that the parser refuses throws,
 * so a mistake in a test's data shows up here and not as a puzzling result later.
 */
const task = (fields: object = {}) => {
  const read = parseScheduledTask({
    ...{ id: "t1", prompt: "Look", schedule_kind: "daily", schedule_value: "07:00", timezone: "Europe/Berlin" },
    ...{ scope: "personal", enabled: true, ...fields },
  });
  if (!read) throw new Error("no task");
  return read;
};
/**
 * The date in 2099 is later than the start of any alerts store, so these runs are not passed over
 * as old.
 */
const runRecord = (fields: object) => ({ id: "r1", task_id: "t1", scheduled_for: "2099-01-01T06:00:00Z", ...fields });
const run = (fields: object) => {
  const read = parseScheduledRun(runRecord(fields));
  if (!read) throw new Error("no run");
  return read;
};

it("leaves out of a list what it cannot show", async () => {
  const known = { id: "t1", schedule_kind: "interval", schedule_value: 15, enabled: 1 };
  // Of three records only the first can stay: the second has a kind that is not accepted and the
  // third is null. The number 15 and the flag 1 also check that the parser turns them into "15"
  // and true.
  engine.answer([{ json: { tasks: [known, { ...known, id: "t2", schedule_kind: "weekly" }, null] } }]);
  const { tasks } = await client.listScheduledTasks();
  expect(tasks).toMatchObject([
    { schedule_value: "15", enabled: true, scope: "channel", mode: "agent", timezone: "UTC", prompt: null },
  ]);
});

// The same 404 has to read differently by action and body: on creating, the code "not_found" means
// an expired preview, while a body without a code means that the service cannot do this at all.
it.each([
  ["load", 404, { error: "x" }, client.listScheduledTasks, "Scheduled tasks are not available on this server yet."],
  ["load", 404, {}, () => client.listScheduledRuns({ taskId: "t1" }), "Scheduled task not found."],
  ["delete", 502, {}, () => client.deleteScheduledTask("t1"), "Request failed (502)"],
  ["edit", 403, {}, () => client.updateScheduledTask("t1", {}), "Not allowed: you must be the task owner or an admin."],
  ["create", 404, { code: "not_found" }, () => client.createScheduledTaskFromPreview("p"), /^This preview expired/],
  ["create", 404, { error: "Not found" }, () => client.createScheduledTaskFromPreview("p"), /^Creating tasks from/],
  ["run", 409, { code: "run_in_progress" }, () => client.runScheduledTaskNow(task()), /^This task is already running/],
  ["run", 404, {}, () => client.runScheduledTaskNow(task()), /^Run now is not available/],
] as const)("a refused %s (%i, %j) says what to do", async (action, status, json, ask, text) => {
  engine.answer([{ status, json }]);
  // Turns the rejection into a value to inspect. A call that wrongly succeeded would yield its
  // result instead, whose text should not match.
  const error = await Promise.resolve(ask()).catch((failure: unknown) => failure);
  expect(scheduledErrorText(action, error)).toMatch(text);
});

it("runs a channel's task through the channel where the service has no other way", async () => {
  // Only paths of the channel "lab" are answered and all others give 404, so the run id r9 can
  // come from nowhere but the channel.
  engine.answer(({ path }) => (path.startsWith("/api/channels/lab/") ? { json: { run_id: "r9" } } : { status: 404 }));
  const channelTask = task({ scope: "channel", channel_slug: "lab" });
  expect(await client.runScheduledTaskNow(channelTask)).toEqual({ runId: "r9", via: "channel" });
});

it("sorts what runs before what rests and what was deleted", () => {
  // The deleted task has the latest date and still goes last, which shows that the state counts
  // before the time.
  const sorted = texts.sortScheduledTasks([
    task({ id: "gone", enabled: false, disabled_reason: "cancelled_by_user", created_at: "2026-09" }),
    task({ id: "paused", enabled: false, created_at: "2026-08" }),
    task({ id: "old", created_at: "2026-01" }),
    task({ id: "new", created_at: "2026-02" }),
  ]);
  expect(sorted.map(({ id }) => id)).toEqual(["new", "old", "paused", "gone"]);
});

// The 70 letters are cut to 61 and three dots. The empty prompt hides the goal "Grow", while the
// null prompt lets it through.
it.each([
  [{ prompt: "\n  \n Water\nthe rows" }, "Water"],
  [{ prompt: "x".repeat(70) }, `${"x".repeat(61)}...`],
  [{ prompt: "", goal: "Grow" }, "Scheduled task"],
  [{ prompt: null, goal: "Grow", mode: "notify" }, "Reminder: Grow"],
])("names a task with %j", (fields, title) => expect(texts.scheduledTaskTitle(task(fields))).toBe(title));

it("says how often a task repeats", () => {
  expect([0, 15, 60, 90, 120, 1440, 2880].map(texts.scheduleIntervalLabel)).toEqual([
    ...["Repeats", "Every 15 min", "Every hour", "Every 90 min", "Every 2 hours", "Every day", "Every 2 days"],
  ]);
});

/**
 * Starts from the form as it opens for a task and lays the changes over it, so a case names only
 * what the user touched.
 */
const edit = (changes: object, of = task()) => ({ ...form.scheduleFormOf(of), ...changes });
/**
 * A fixed clock, one month after the one-off time in "past", keeps the results independent of the
 * day of the run.
 */
const now = Date.parse("2026-06-01T00:00Z");
const past = { schedule_kind: "once", schedule_value: "2026-05-01T07:00:00.000Z" };

// A one-off time that has passed is accepted while only the text changes, but refused once it is
// moved to another past time. An interval of 15 passes and 15.5 does not, although it is longer.
it.each([
  [edit({ value: "7:05" }), task(), null],
  [edit({ value: "24:00" }), task(), "Enter the time as HH:MM."],
  [edit({ text: " " }), task(), "Enter the instructions."],
  [edit({ zone: "Mars/Base" }), task(), "That timezone is not recognised."],
  [edit({ kind: "interval", value: "15" }), task(), null],
  [edit({ kind: "interval", value: "15.5" }), task(), "Repeat at least every 15 minutes."],
  [edit({ text: "New" }, task(past)), task(past), null],
  [edit({ value: "2026-05-02T07:00:00.000Z" }, task(past)), task(past), /^This one-off time has passed/],
  [edit({ kind: "daily", value: "09:00" }, task({ mode: "notify", ...past })), task({ mode: "notify" }), /^A reminder/],
] as const)("checks the schedule %#", (changed, of, fault) => {
  const found = form.validateScheduleForm(changed, now, of);
  if (fault === null) expect(found).toBeNull();
  else expect(found).toMatch(fault);
});

it("moves a task that runs a skill without touching what it does", () => {
  // Without a prompt the text of the form has nothing to hold, yet the check must pass, and the
  // patch must carry the schedule alone.
  const skill = task({ prompt: null });
  const moved = edit({ value: "08:00" }, skill);
  expect(form.validateScheduleForm(moved, now, skill)).toBeNull();
  expect(form.scheduleEditPatch(moved, skill)).toEqual({
    ...{ schedule_kind: "daily", schedule_value: "08:00", timezone: "Europe/Berlin" },
  });
});

it("tells of a run that waits and again when it is over, but not of what is older than this device", () => {
  readAlertsStore();
  // The keys join run and outcome, so having told of "r1:waiting" silences that state but not the
  // later success of the same run.
  const store = { ...readAlertsStore(), notified: ["r1:waiting"], read: ["r1:waiting"] };
  expect(alertsToNotify([run({ outcome: "waiting" })], store)).toEqual([]);
  expect(alertsToNotify([run({ outcome: "succeeded" })], store)).toHaveLength(1);
  // Three reasons to stay quiet: a skipped run does not alert, a claimed one is still under way,
  // and the failure from 2020 is older than the store.
  const quiet = [{ outcome: "skipped" }, { status: "claimed" }, { outcome: "failed", scheduled_for: "2020-01-01" }];
  expect(unreadScheduledAlerts(quiet.map(run), store)).toEqual([]);
  expect(unreadScheduledAlerts([run({ status: "dead_letter" })], store)).toHaveLength(1);
});

it("shows three notices at once and counts all as unread until they are read", async () => {
  const ended = [1, 2, 3, 4, 5].map((id) => runRecord({ id: `r${id}`, outcome: "succeeded" }));
  // One answer serves both requests of a poll: paths with "/runs" get the five ended runs, the
  // others the task that gives the notices their title.
  engine.answer(({ path }) => ({ json: path.includes("/runs") ? { runs: ended } : { tasks: [task()] } }));
  await alerts.pollScheduledAlerts();
  expect(notifyScheduled).toHaveBeenCalledTimes(3);
  expect(notifyScheduled).toHaveBeenCalledWith({
    ...{ runId: "r1", taskId: "t1", title: "Look", outcome: "Succeeded", snippet: "The run finished." },
  });
  // The second poll adds no notice, so the two runs beyond the first three are not announced
  // later; they remain among the five unread ones.
  await alerts.pollScheduledAlerts();
  expect(notifyScheduled).toHaveBeenCalledTimes(3);
  expect(unreadScheduledAlerts(ended.map(run), readAlertsStore())).toHaveLength(5);
  alerts.markAllRead();
  expect(unreadScheduledAlerts(ended.map(run), readAlertsStore())).toHaveLength(0);
});
