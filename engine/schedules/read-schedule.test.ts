/*
 * Checks in one table how people's words are read as a schedule and said back to them, with null
 * for words that must be refused.
 */
import { expect, test } from "vitest";
import { describeSchedule, readSchedule } from "./read-schedule";

/** A Wednesday, 12:00 in Berlin. */
const now = Date.parse("2026-06-03T10:00Z");

// The fixed noon decides many rows. "At 9" has passed today and means tomorrow, while "today at
// 9am" has no future and gives null. "March 2nd" falls in 2027, and 29 February waits for 2028, a
// leap year.
test.each([
  ["Every weekday at 9am", "Every weekday at 09:00"],
  ["weekdays at 17:30", "Every weekday at 17:30"],
  ["every day at noon", "Every day at 12:00"],
  ["Daily at 7", "Every day at 07:00"],
  ["every morning", "Every day at 09:00"],
  ["Every Monday and Thursday at 8:15 p.m.", "Every Monday and Thursday at 20:15"],
  ["Tuesdays at 12 am", "Every Tuesday at 00:00"],
  ["weekends at 10:00", "Every Sunday and Saturday at 10:00"],
  ["every 90 minutes", "Every 90 minutes"],
  ["every 2 hours", "Every 2 hours"],
  ["hourly", "Every hour"],
  ["Tomorrow at 9am", "Thursday, June 4 at 9:00 AM"],
  ["on Friday at 14:00", "Friday, June 5 at 2:00 PM"],
  ["at 9", "Thursday, June 4 at 9:00 AM"],
  ["in 2 hours", "Wednesday, June 3 at 2:00 PM"],
  ["on 24 December at 18:00", "Thursday, December 24 at 6:00 PM"],
  ["March 2nd at 10am", "Tuesday, March 2 at 10:00 AM"],
  ["29 February at 10am", "Tuesday, February 29 at 10:00 AM"],
  ["2026-07-01 08:00", "Wednesday, July 1 at 8:00 AM"],
  ["today at 9am", null],
  ["June 31 at 9am", null],
  ["every month at 9am", null],
  ["every other Monday at 9", null],
  ["every 3 days at 9am", null],
  ["at 25:00", null],
  ["in 99999999 weeks", null],
  ["when the frost comes", null],
])("%s: %s", (words, meaning) => {
  const schedule = readSchedule(words, "Europe/Berlin", now);
  // A refused text gives null from `readSchedule`, which passes through `&&` and is compared as it
  // is.
  expect(schedule && describeSchedule(schedule)).toBe(meaning);
});
