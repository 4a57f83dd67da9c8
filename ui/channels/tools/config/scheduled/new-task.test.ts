/*
 * Checks how a filled form becomes the task that is sent and the words for its cadence. The zone
 * and the current time are fixed and passed in, and each case changes only a few fields of one
 * valid form. As in the form itself, plannedTime runs first and its result goes into newTaskOf or
 * cadenceOf.
 */
import { expect, it } from "vitest";
import { cadenceOf, FRESH_FORM, newTaskOf, plannedTime, type TaskForm } from "./new-task";

/**
 * Two hours ahead of UTC, so 09:00 local minus 120 minutes is the 07:00 expected below.
 */
const berlin = { offset: -120, zone: "Europe/Berlin" };
const now = Date.parse("2026-06-01T10:00:00Z");
/**
 * The blanks around the prompt are deliberate: the expected "Say hello" shows that they are
 * trimmed.
 */
const filled: TaskForm = { ...FRESH_FORM, agentId: "agt_1", prompt: " Say hello " };
const sent = (form: Partial<TaskForm>, hasWeekdays = true) => {
  const whole = { ...filled, ...form };
  return newTaskOf(whole, plannedTime(whole, hasWeekdays, berlin, now), berlin);
};
/**
 * In falling order, so that the expected [1, 2, 3, 4, 5] also proves the sorting.
 */
const workdays = [5, 4, 3, 2, 1];

// Null means that nothing may be sent; other expectations are completed with the agent and the
// prompt. The past time lies a day before now, so it is past in whatever zone the machine reads
// it.
it.each<[string, Partial<TaskForm>, object | null]>([
  ["a time of every day in UTC", {}, { schedule_kind: "daily", schedule_value: "07:00" }],
  [
    "a time of some days as clocks show it",
    { weekdays: workdays },
    { schedule_kind: "daily", schedule_value: "09:00", timezone: "Europe/Berlin", weekdays: [1, 2, 3, 4, 5] },
  ],
  ["no day", { weekdays: [] }, null],
  ["15.9 minutes", { kind: "interval", minutes: "15.9" }, { schedule_kind: "interval", schedule_value: "15" }],
  ["14 minutes", { kind: "interval", minutes: "14" }, null],
  ["no number", { kind: "interval", minutes: "often" }, null],
  ["a past time", { kind: "once", onceAt: "2026-05-31T10:00" }, null],
  ["no time", { kind: "once" }, null],
  ["only blanks to say", { prompt: "  " }, null],
  ["no agent", { agentId: "" }, null],
  ["no skill", { mode: "skill" }, null],
])("sends %s", (_, form, expected) =>
  expect(sent(form)).toEqual(expected && { agent_id: "agt_1", prompt: "Say hello", ...expected }),
);

// The same days as above, but the engine can't keep to them, so the time goes out in UTC instead
// of as 09:00 with a zone.
it("keeps to UTC where the engine knows no days", () =>
  expect(sent({ weekdays: workdays }, false)).toMatchObject({ schedule_value: "07:00" }));

it("says how often within a sentence", () => {
  // Returns null for a form without a usable time, which would fail the comparisons below.
  const cadence = (form: Partial<TaskForm>) => {
    const whole = { ...filled, ...form };
    const time = plannedTime(whole, true, berlin, now);
    return time && cadenceOf(whole.kind, time, berlin);
  };
  expect(cadence({ weekdays: workdays })).toBe("Weekdays 09:00 (Europe/Berlin)");
  expect(cadence({})).toBe("Daily 09:00 (07:00 UTC)");
  expect(cadence({ kind: "interval" })).toBe("Every 30 min");
  expect(cadence({ kind: "once", onceAt: "2026-07-01T10:00" })).toMatch(/^once on Jul 1, /);
});
