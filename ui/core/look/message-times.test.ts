/*
 * Checks the wording of message times, reply ages and file sizes. The clock stands still at one
 * minute past midnight for each test, so a message only two minutes old already belongs to
 * yesterday.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { formatFileSize, formatMessageDateTime, formatMessageTime, formatReplyAge } from "./message-times";

/**
 * Months count from zero, so 6 is July, and the time is local.
 */
const NOW = new Date(2026, 6, 10, 0, 1);

beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => void vi.useRealTimers());

describe("message times", () => {
  it.each([
    [new Date(2026, 6, 10, 0, 0), "Today at 00:00", "Today at 12:00 AM"],
    [new Date(2026, 6, 9, 23, 59), "Yesterday at 23:59", "Yesterday at 11:59 PM"],
    [new Date(2026, 6, 5, 13, 5), "Jul 5, 2026 at 13:05", "Jul 5, 2026 at 01:05 PM"],
  ])("%s", (time, long, twelveHour) => {
    expect([formatMessageDateTime(time), formatMessageDateTime(time, true)]).toEqual([long, twelveHour]);
  });

  // Units are rounded down: 47 hours give 1 day, and exactly seven days is the first age written
  // as a date.
  it.each([
    [59, "just now"],
    [90, "1 min ago"],
    [59 * 60, "59 min ago"],
    [60 * 60, "1 hour ago"],
    [47 * 3600, "1 day ago"],
    [7 * 86400, "Jul 3, 2026 at 00:01"],
  ])("a reply %i seconds ago", (seconds, age) => {
    expect(formatReplyAge(NOW.getTime() - seconds * 1000)).toBe(age);
  });

  it("leaves out a time that is none", () => {
    expect([formatMessageTime("soon"), formatMessageDateTime("soon")]).toEqual(["", ""]);
  });
});

it.each([
  [0, ""],
  [1023, "1023 B"],
  [1536, "1.5 KB"],
  [1048576, "1.0 MB"],
])("%i bytes", (bytes, size) => expect(formatFileSize(bytes)).toBe(size));
