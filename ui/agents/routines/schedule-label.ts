/*
 * Puts a routine's stored schedule into a short label. routineScheduleLabel turns loose values
 * into text and picks by kind; daily ones go on to scheduleLabel, which chooses between the
 * routine's own zone, a weekday set in UTC, and the device's time with UTC beside it. Values that
 * do not parse are shown as they came, so a row still says something.
 */
import { parseEngineTime } from "@core";

/**
 * Offsets are the device's, in minutes, as `Date` has them: UTC minus local time. Daily times of every day are kept in
 * UTC, those of some weekdays as clocks in their zone show them.
 */

const TIME = /^([01]\d|2[0-3]):([0-5]\d)$/;
const DAY = 24 * 60;
const two = (number: number) => String(number).padStart(2, "0");

/**
 * Counts in minutes since midnight and wraps round the day; the date is lost. "23:30" and 120 give
 * 1410 + 120 = 1530, which wraps to 90: "01:30". Null when the text is not HH:MM.
 */
function shifted(time: string, minutes: number): string | null {
  const [, hours, rest] = TIME.exec(time) ?? [];
  if (!hours || !rest) return null;
  // `%` keeps the sign in JavaScript, hence the second round: "01:00" less 120 is -60, and adding
  // a day gives 1380, "23:00".
  const at = (((Number(hours) * 60 + Number(rest) + minutes) % DAY) + DAY) % DAY;
  return `${two(Math.floor(at / 60))}:${two(at % 60)}`;
}

export const localTimeToUtc = (time: string, offset: number): string | null => shifted(time, offset);
export const utcTimeToLocal = (time: string, offset: number): string | null => shifted(time, -offset);

export const WEEKDAY_SHORT_NAMES = ["Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"] as const;
export const WEEKDAY_DISPLAY_ORDER = [1, 2, 3, 4, 5, 6, 0] as const;

const isWeekday = (day: number) => Number.isInteger(day) && day >= 0 && day <= 6;

/** Null stands for every day. */
export function normaliseWeekdays(days: readonly number[]): number[] | null {
  // The numeric order matters: weekdaySetLabel compares the joined days as text.
  const known = [...new Set(days.filter(isWeekday))].sort((one, other) => one - other);
  return known.length === 0 || known.length === 7 ? null : known;
}

export function weekdaySetLabel(weekdays: string | null | undefined): string | null {
  // Blank parts must go before Number sees them, since Number("") is 0 and would count as Sunday.
  const words = (weekdays ?? "").split(",").flatMap((word) => word.trim() || []);
  const days = normaliseWeekdays(words.map(Number));
  if (!days) return null;
  if (days.join() === "1,2,3,4,5") return "Weekdays";
  if (days.join() === "0,6") return "Weekends";
  return WEEKDAY_DISPLAY_ORDER.filter((day) => days.includes(day))
    .map((day) => WEEKDAY_SHORT_NAMES[day])
    .join(", ");
}

export function dailyScheduleLabel(utc: string, offset: number): string {
  const local = utcTimeToLocal(utc, offset);
  // With offset -120, "22:30" becomes "Daily 00:30 (22:30 UTC)".
  return local && offset !== 0 ? `Daily ${local} (${utc} UTC)` : `Daily ${utc} UTC`;
}

export interface DailySchedule {
  schedule_value: string;
  timezone?: string | null;
  weekdays?: string | null;
}

export function scheduleLabel({ schedule_value: value, timezone, weekdays }: DailySchedule, offset: number): string {
  const days = weekdaySetLabel(weekdays);
  // The value is already a clock time in that zone, so the device's offset plays no part.
  if (timezone && timezone !== "UTC") return `${days ?? "Daily"} ${value} (${timezone})`;
  // Weekday sets stay in UTC: a shift past midnight would move the days too.
  return days ? `${days} ${value} UTC` : dailyScheduleLabel(value, offset);
}

const textOr = (value: unknown) => (typeof value === "string" && value ? value : null);

/** A routine's schedule as the engine keeps it, in words. */
export function routineScheduleLabel(
  kind: unknown,
  value: unknown,
  offset: number,
  { timezone, weekdays }: { timezone?: unknown; weekdays?: unknown } = {},
): string {
  const text = value === null || value === undefined ? "" : String(value);
  switch (kind) {
    case "daily":
      return scheduleLabel({ schedule_value: text, timezone: textOr(timezone), weekdays: textOr(weekdays) }, offset);
    case "interval": {
      const minutes = Number(text);
      // Empty text becomes 0 here and takes this way out too. Further on, 120 reads "Every 2h" and
      // 90 "Every 90 min".
      if (!(minutes > 0 && Number.isFinite(minutes))) return `Every ${text} min`;
      return minutes % 60 === 0 ? `Every ${minutes / 60}h` : `Every ${minutes} min`;
    }
    case "once": {
      const at = parseEngineTime(text);
      if (at === null) return `Once (${text})`;
      return `Once on ${new Date(at).toISOString().slice(0, 16).replace("T", " ")} UTC`;
    }
    default:
      return `${kind ?? ""} ${text}`.trim();
  }
}
