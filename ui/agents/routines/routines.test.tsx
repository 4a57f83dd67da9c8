/*
 * Checks the wording of schedules, the conversion of times, the grouping of runs, and the teammate
 * tab against a fake engine. The engine starts first and its address is set on the global object;
 * only then are the modules under test imported. Each test starts with empty local storage and
 * nobody signed in, so the tests that render sign in and set the engine's answers themselves.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
// Static imports are evaluated before this line runs. The dynamic ones below come after it, so a
// module that reads the address while loading finds the fake engine.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { TeammateTab } = await import("./teammate-tab");
const { groupRoutineRuns, parseRoutines, routinesSummary } = await import("./routines");
const { localTimeToUtc, normaliseWeekdays, routineScheduleLabel, scheduleLabel, weekdaySetLabel } = await import(
  "./schedule-label"
);
const { deliveryHourOptions } = await import("../home-feed/duty-client");
const { parseHomeConversationEvents } = await import("../home-feed/home-events");
const user = await import("../../core/session/user-auth");
afterAll(engine.stop);

const signIn = (role: "admin" | "user") =>
  user.setUserData({ id: "usr_1", name: "Ines", email: "ines@weather.example", role });
// The tab writes to local storage and the tests sign in with different roles, so both are reset to
// keep one test from changing the next.
beforeEach(() => {
  localStorage.clear();
  user.clearUserAuth();
});

// Order and repeats do not matter, and blank or impossible days are dropped, so "1,,9" leaves only
// Monday. All seven days have no label, just like no days at all.
it.each([
  ["1,2,3,4,5", "Weekdays"],
  ["6,0", "Weekends"],
  ["0,1,2,3,4,5,6", null],
  ["3,1,1", "Mon, Wed"],
  ["1,,9", "Mon"],
  [null, null],
])("names the days %j %j", (days, label) => expect(weekdaySetLabel(days)).toBe(label));

// An offset of -120 is two hours ahead of UTC, so 09:00 UTC reads 11:00. The time is left as it is
// when it lacks the leading zero, names its own zone or is bound to weekdays.
it.each([
  [{ schedule_value: "09:00" }, -120, "Daily 11:00 (09:00 UTC)"],
  [{ schedule_value: "09:00" }, 0, "Daily 09:00 UTC"],
  [{ schedule_value: "9:00" }, -120, "Daily 9:00 UTC"],
  [{ schedule_value: "09:00", timezone: "Asia/Tokyo" }, -120, "Daily 09:00 (Asia/Tokyo)"],
  [{ schedule_value: "09:00", weekdays: "1,2,3,4,5" }, -120, "Weekdays 09:00 UTC"],
])("a daily time %j reads, with %i minutes to UTC, %s", (schedule, offset, label) => {
  expect(scheduleLabel(schedule, offset)).toBe(label);
});

it("keeps times and days in the engine's form", () => {
  // The offset is added to the local time: 09:00 with -120 gives 07:00, and 00:30 with 60 gives
  // 01:30. A time without its leading zero gives null.
  expect([localTimeToUtc("09:00", -120), localTimeToUtc("00:30", 60), localTimeToUtc("9:00", 0)]).toEqual([
    "07:00",
    "01:30",
    null,
  ]);
  // Days are sorted, repeats and the impossible 8 go, and an empty list becomes null.
  expect([normaliseWeekdays([5, 1, 1, 8]), normaliseWeekdays([])]).toEqual([[1, 5], null]);
  expect(["60", "90", "0"].map((value) => routineScheduleLabel("interval", value, 0))).toEqual([
    "Every 1h",
    "Every 90 min",
    "Every 0 min",
  ]);
  // With a device zone away from UTC, a time without a zone would shift if it were read as local.
  // Both spellings have to give 14:05 UTC.
  vi.stubEnv("TZ", "America/New_York");
  for (const time of ["2026-03-01T14:05:00Z", "2026-03-01 14:05:00"])
    expect(routineScheduleLabel("once", time, 0)).toBe("Once on 2026-03-01 14:05 UTC");
  vi.unstubAllEnvs();
});

// At -330 midnight UTC is 5:30 in the morning. At 300 the list opens with UTC hour 5, which is
// midnight on the local clock.
it("offers the hours of delivery as clocks here show them", () => {
  expect(deliveryHourOptions(-330).find(({ utc }) => utc === 0)?.label).toBe("5:30 AM");
  expect(deliveryHourOptions(300)[0]).toMatchObject({ utc: 5, label: "12:00 AM" });
});

it("finds the newest three runs of each routine, also far down in a long answer", () => {
  // A higher index is an older run, one second for each step, so e0 is the newest.
  const event = (index: number, task_id: string) => ({
    ...{ id: `e${index}`, conversation_id: "c", kind: "scheduler_run", status: "succeeded", task_id },
    created_at: new Date(1e12 - index * 1000).toISOString(),
  });
  // The only weekly run sits behind 120 hourly ones. It is found because the limit of three is
  // applied to each routine and not to the whole list.
  const events = Array.from({ length: 130 }, (_, index) => event(index, index === 120 ? "weekly" : "hourly"));
  const { byRoutine } = groupRoutineRuns(parseHomeConversationEvents({ conversation_id: "c", events }, 200), [
    "weekly",
    "hourly",
  ]);
  expect([...byRoutine.values()].map((runs) => runs.map(({ id }) => id))).toEqual([["e120"], ["e0", "e1", "e2"]]);
});

it("says what is wrong with a routine", () => {
  // The third routine has both an error and a reason, and the error is what is told. It is off, so
  // the summary counts one failing and not two. The entry without an id is dropped.
  const routines = parseRoutines(
    {
      routines: [
        { id: "a", enabled: 1, last_error: "No answer" },
        { id: "b", enabled: true, skill_id: "s1" },
        { id: "c", enabled: 0, last_error: "No answer", disabled_reason: "failure_streak" },
        { prompt: "no id" },
      ],
    },
    0,
  );
  expect(routines.map(({ what }) => what)).toEqual(["(no prompt)", "Runs skill s1", "(no prompt)"]);
  expect(routines[2]?.problem).toBe("Last run failed: No answer");
  expect(routinesSummary(routines)).toBe("2 active of 3 · 1 failing");
});

const agent = { id: "agt_1", slug: "dispatch", name: "Dispatch" };
const settings = (fields: object = {}) => ({ enabled: true, hour_utc: 7, slack: false, ...fields });

/**
 * A save gets the answer passed in, settings are read as the defaults above, the list of routines
 * is empty, and other requests get a 404.
 */
function serve(save: EngineAnswer) {
  engine.answer(({ method, path }) => {
    if (method === "PUT") return save;
    if (path.endsWith("/settings")) return { json: { settings: settings() } };
    return path.includes("agent-routines") ? { json: { routines: [] } } : { status: 404 };
  });
}

it("shows a setting that could not be saved as it was before", async () => {
  signIn("user");
  serve({ status: 500 });
  render(<TeammateTab agent={agent} />);
  const slack = await screen.findByRole<HTMLInputElement>("checkbox", { name: /^Also send a Slack DM/ });
  fireEvent.click(slack);
  // The message is awaited first, because the box is ticked at once and only goes back when the
  // failed answer has come.
  expect(await screen.findByText("Could not save this setting. Try again.")).toBeTruthy();
  expect(slack.checked).toBe(false);
  expect(screen.getByText("Routines and settings for this teammate are managed by an admin.")).toBeTruthy();
  expect(screen.queryByRole("switch")).toBeNull();
});

it("keeps an administrator's choice about notices on this device", async () => {
  signIn("admin");
  serve({ json: { settings: settings({ hour_utc: 9 }) } });
  render(<TeammateTab agent={agent} />);
  fireEvent.click(screen.getByRole("switch", { name: "Notifications" }));
  expect(JSON.parse(localStorage.getItem("qor.notify.mutedAgents") ?? "")).toEqual(["agt_1"]);
  expect(await screen.findByText("No routines yet. Schedule one from a channel's settings.")).toBeTruthy();
  // The hour starts at 7, so choosing 9 is a real change. The request carries that field alone.
  fireEvent.change(await screen.findByTestId("duty-hour"), { target: { value: "9" } });
  expect(screen.getByText("Shown in your local time. Stored as 09:00 UTC.")).toBeTruthy();
  await waitFor(() => expect(engine.requests.find(({ method }) => method === "PUT")?.body).toBe('{"hour_utc":9}'));
});
