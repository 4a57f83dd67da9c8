import { countText, parseEngineTime } from "@core";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** How long ago something was; its date after a week. Null for a time that cannot be read. */
export function relativeTimeText(isoTime: string | null | undefined, now = Date.now()): string | null {
  const time = parseEngineTime(isoTime);
  if (time === null) return null;
  const age = now - time;
  if (age < MINUTE) return "just now";
  if (age < HOUR) return `${Math.floor(age / MINUTE)} min ago`;
  if (age < DAY) return `${Math.floor(age / HOUR)} h ago`;
  const days = Math.floor(age / DAY);
  return age <= 7 * DAY ? `${countText(days, "day")} ago` : new Date(time).toISOString().slice(0, 10);
}
