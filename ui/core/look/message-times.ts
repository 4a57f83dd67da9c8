/*
 * Turns times and byte counts into the short texts shown to the user. Times go through
 * `parseEngineTime` first, and one that cannot be read ends as an empty text. The two label
 * functions read the user's clock choice at each call, while the `format` functions take it as an
 * argument.
 */
import { dateFormat, timeText } from "./date-format";
import { isTwelveHourClock } from "./message-display";
import { parseEngineTime, type Time } from "./parse-engine-time";

const timeFormat = (twelveHour: boolean) =>
  dateFormat("en-US", {
    hour: "2-digit",
    minute: "2-digit",
    hourCycle: twelveHour ? "h12" : "h23",
  });
const TWELVE_HOURS = timeFormat(true);
const TWENTY_FOUR_HOURS = timeFormat(false);
const SHORT_DATE = dateFormat("en-US", { month: "short", day: "numeric", year: "numeric" });

export const formatMessageTime = (time: Time, twelveHour = false) =>
  timeText(twelveHour ? TWELVE_HOURS : TWENTY_FOUR_HOURS, time);

export const messageTimeLabel = (time: Time) => formatMessageTime(time, isTwelveHourClock());

export function formatMessageDateTime(time: Time, twelveHour = false): string {
  const at = parseEngineTime(time);
  if (at === null) return "";
  const clock = formatMessageTime(at, twelveHour);
  const day = new Date(at).toDateString();
  const yesterday = new Date();
  // On the first of a month this sets day 0, which `Date` turns into the last day of the month
  // before.
  yesterday.setDate(yesterday.getDate() - 1);
  if (day === new Date().toDateString()) return `Today at ${clock}`;
  if (day === yesterday.toDateString()) return `Yesterday at ${clock}`;
  return `${SHORT_DATE.format(at)} at ${clock}`;
}

export const messageDateTimeLabel = (time: Time) => formatMessageDateTime(time, isTwelveHourClock());

/** How long ago the last reply came; the whole date after a week. */
export function formatReplyAge(time: Time): string {
  // An unreadable time becomes NaN, which fails every comparison below and so reaches the last
  // line, which gives an empty text. A time still ahead gives negative minutes and reads "just
  // now".
  const minutes = Math.floor((Date.now() - (parseEngineTime(time) ?? Number.NaN)) / 60_000);
  if (minutes < 1) return "just now";
  if (minutes < 60) return `${minutes} min ago`;
  const hours = Math.floor(minutes / 60);
  if (hours < 24) return `${hours} hour${hours > 1 ? "s" : ""} ago`;
  const days = Math.floor(hours / 24);
  if (days < 7) return `${days} day${days > 1 ? "s" : ""} ago`;
  return formatMessageDateTime(time);
}

export function formatFileSize(bytes: number | null | undefined): string {
  if (!bytes || bytes <= 0) return "";
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 * 1024) return `${(bytes / 1024).toFixed(1)} KB`;
  return `${(bytes / (1024 * 1024)).toFixed(1)} MB`;
}
