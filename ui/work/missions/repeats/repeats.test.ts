/*
 * Checks the texts, the time validation and the repeated sending of repeating missions against a
 * fake engine. Schedules pass through the real parser before their texts are compared, so parser
 * and texts are tested together. The engine has to run and its address has to be set before the
 * modules under test are loaded.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { afterAll, expect, it } from "vitest";
import { startFakeEngine } from "../../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
/**
 * Imported dynamically because static imports are evaluated before the body of this module, and so
 * before the engine's address is on the global object.
 */
const { parseMissionSchedule, parseScheduleRunners } = await import("./mission-schedule");
const texts = await import("./schedule-texts");
const { scheduleCadenceLabel, scheduleRunnerNote, scheduleRunnerOptions, scheduleStateNote } = texts;
const { createMissionSchedule, validateMissionRepeat } = await import("./schedule-requests");
afterAll(engine.stop);

/**
 * Fields given by a test override the defaults. A refused schedule throws, so a wrong fixture is
 * not mistaken for a wrong text.
 */
const read = (fields: object) => {
  const schedule = parseMissionSchedule({
    ...{ id: "s1", goal: "Rest", schedule_kind: "daily", schedule_value: "09:00", timezone: "Europe/Berlin" },
    ...fields,
  });
  if (!schedule) throw new Error("The schedule was refused");
  return schedule;
};

// The one-time row crosses midnight: 23:07 UTC on March 4 is 00:07 on March 5 in Berlin, one hour
// ahead in winter.
it.each([
  ["interval", "15", undefined, "Every 15 min"],
  ["interval", "90", undefined, "Every 2 hours"],
  ["interval", "1440", undefined, "Every day"],
  ["interval", "2880", undefined, "Every 2 days"],
  ["interval", "x", undefined, "Repeats"],
  ["daily", "09:00", "1,2,3,4,5", "Every weekday at 09:00 (Europe/Berlin)"],
  ["daily", "09:00", "5,1", "Every Fri, Mon at 09:00 (Europe/Berlin)"],
  ["daily", "09:00", "1", "Every Monday at 09:00 (Europe/Berlin)"],
  ["daily", "09:00", "1, 3", "Every day at 09:00 (Europe/Berlin)"],
  ["once", "2026-03-04T23:07:00Z", undefined, "Once, Thu, Mar 5, 00:07"],
])("says how often: %s %s %s", (schedule_kind, schedule_value, weekdays, text) =>
  expect(scheduleCadenceLabel(read({ schedule_kind, schedule_value, weekdays }))).toBe(text),
);

// "constructor" is also a property that plain objects inherit. It must come out as an unknown
// reason, not as something found by the lookup.
it.each([
  [{ enabled: true, last_error: "timed_out: No answer" }, "warn", "Waiting for its next run. No answer"],
  [{ disabled_reason: "quota_exceeded" }, "warn", "Stopped: quota exceeded"],
  [{ disabled_reason: "constructor" }, "warn", "Stopped: constructor"],
  [{ disabled_reason: "completed" }, "info", "Finished (one-time)"],
])("says how a repeat stands: %j", (fields, tone, text) =>
  expect(scheduleStateNote(read(fields))).toEqual({ tone, text }),
);

it("offers who can run it, and whoever runs it now", () => {
  const list = parseScheduleRunners({ suggestions: [{ capability: "seo-audit", agents: 1 }, { capability: "No!" }] });
  expect(scheduleRunnerOptions(list, "old-hand").map(({ label }) => label)).toEqual([
    "Automatic (research)",
    "Seo audit (1 agent)",
    "Old hand",
  ]);
  expect([{}, { task_capability: null }].map((fields) => scheduleRunnerNote(read(fields)))).toEqual([
    null,
    "Runs as: Automatic",
  ]);
});

const repeat = { kind: "weekdays", time: "9:05", weekday: 1, timezone: "UTC" } as const;

// In turn: an hour above 23, minutes of one digit, and a minute above 59.
it.each(["24:00", "9:5", "09:60"])("knows no time %s", (time) =>
  expect(validateMissionRepeat({ ...repeat, time })).toEqual({ ok: false, error: "Pick a time of day." }),
);

it("sets a repeat up once, however often its person has to try", async () => {
  const keys: string[] = [];
  const send = async (status: number, code?: string) => {
    engine.answer([{ status, json: { code } }]);
    await createMissionSchedule({ conversationId: "c1", goal: "Rest" }, repeat);
    const body = JSON.parse(engine.requests[0]?.body ?? "{}");
    expect(body).toMatchObject({ schedule_value: "09:05", weekdays: [1, 2, 3, 4, 5] });
    keys.push(body.client_request_id);
  };
  await send(500);
  await send(409, "in_progress");
  await send(409, "schedule_cap");
  await send(409, "schedule_cap");
  // Each key is replaced by the place where it first occurred. The 500 and "in_progress" leave the
  // outcome open, so the first three sends share key 0. The third is settled by "schedule_cap",
  // which releases the key, and the fourth send gets a new one at place 3.
  expect(keys.map((key) => keys.indexOf(key))).toEqual([0, 0, 0, 3]);
});
