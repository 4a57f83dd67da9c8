/*
 * Checks the arithmetic of nextTime on fixed instants, so no clock is involved. Small builders
 * make schedules, and timesOf feeds each result back in as the next starting point, as a repeating
 * task would.
 */
import { expect, test } from "vitest";
import { nextTime, type Schedule } from "./schedule";

const daily = (value: string, timezone: string, weekdays?: string): Schedule => ({
  ...{ schedule_kind: "daily", schedule_value: value, timezone, weekdays },
});
const every = (minutes: number): Schedule => ({
  ...{ schedule_kind: "interval", schedule_value: String(minutes), timezone: "UTC" },
});

/** The next times, one after the other. */
function timesOf(schedule: Schedule, from: string, count: number): string[] {
  const times: number[] = [];
  for (let at = Date.parse(from); times.length < count; ) {
    const next = nextTime(schedule, at);
    if (next === null) break;
    times.push(next);
    at = next;
  }
  return times.map((time) => new Date(time).toISOString().slice(5, 16));
}

// Expected times are UTC. Berlin's 09:00 is 08:00 UTC in winter and 07:00 in summer. On 29 March
// 02:30 doesn't exist there and becomes 03:30 summer time, 01:30 UTC; on 25 October only the first
// 02:30 counts. Auckland's Monday 00:15 is still Sunday in UTC, so weekdays must be judged in the
// zone.
test.each([
  ["clocks go forward", daily("09:00", "Europe/Berlin"), "2026-03-28T00:00Z", ["03-28T08:00", "03-29T07:00"]],
  ["clocks go back", daily("09:00", "Europe/Berlin"), "2026-10-24T00:00Z", ["10-24T07:00", "10-25T08:00"]],
  ["an hour left out", daily("02:30", "Europe/Berlin"), "2026-03-28T12:00Z", ["03-29T01:30", "03-30T00:30"]],
  ["an hour that comes twice", daily("02:30", "Europe/Berlin"), "2026-10-24T12:00Z", ["10-25T00:30", "10-26T01:30"]],
  ["a month's and a leap year's end", daily("23:30", "UTC"), "2028-02-28T23:00Z", ["02-28T23:30", "02-29T23:30"]],
  ["a day ahead of UTC", daily("00:15", "Pacific/Auckland", "1"), "2026-06-07T00:00Z", ["06-07T12:15", "06-14T12:15"]],
  ["weekdays", daily("07:05", "UTC", "1,5"), "2026-06-04T00:00Z", ["06-05T07:05", "06-08T07:05"]],
  ["an interval", every(90), "2026-06-30T23:00Z", ["07-01T00:30", "07-01T02:00"]],
])("%s", (_, schedule, from, times) => {
  expect(timesOf(schedule, from, 2)).toEqual(times);
});

test("an interval keeps its rhythm after a late run", () => {
  // From 10:00 to 12:47 two whole hours have passed, so the third step, 13:00, is next. Counted
  // from now it would be 13:47.
  const [due, now] = [Date.parse("2026-06-01T10:00Z"), Date.parse("2026-06-01T12:47Z")];
  expect(nextTime(every(60), now, due)).toBe(Date.parse("2026-06-01T13:00Z"));
});
