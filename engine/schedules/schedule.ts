import { instantOf, localTimeOf } from "./zones";

/** When something happens by itself. */
export interface Schedule {
  schedule_kind: "once" | "interval" | "daily";
  /** An ISO time, whole minutes, or "HH:MM" in the zone. */
  schedule_value: string;
  timezone: string;
  /** The days of a daily one, such as "1,2,3" (0 is Sunday); without it every day. */
  weekdays?: string | null;
}

const minute = 60_000;
const day = 24 * 60 * minute;

/** The first time after `after`. Intervals go on counting from `last`, the time before. */
export function nextTime(schedule: Schedule, after: number, last = after): number | null {
  const { schedule_kind: kind, schedule_value: value } = schedule;
  if (kind === "once") {
    const at = Date.parse(value);
    return at > after ? at : null;
  }
  if (kind === "interval") {
    const step = Number(value) * minute;
    if (!(step >= minute)) return null;
    return last + Math.max(1, Math.floor((after - last) / step) + 1) * step;
  }
  return nextDay(schedule, after);
}

function nextDay({ schedule_value: value, timezone, weekdays }: Schedule, after: number): number | null {
  const [, hour, minutes] = /^(\d\d?):(\d\d)$/.exec(value) ?? [];
  if (!hour || !minutes) return null;
  const days = weekdays ? weekdays.split(",").map(Number) : [0, 1, 2, 3, 4, 5, 6];
  const today = localTimeOf(after, timezone);
  // Counted in days of the calendar, which need not have 24 hours.
  for (let ahead = 0; ahead <= 8; ahead++) {
    const date = new Date(Date.UTC(today.getUTCFullYear(), today.getUTCMonth(), today.getUTCDate() + ahead));
    if (!days.includes(date.getUTCDay())) continue;
    const at = instantOf(date.getTime() + Number(hour) * 60 * minute + Number(minutes) * minute, timezone);
    if (at > after) return at;
  }
  return null;
}

/** The latest time that had come by `now`, when the first of them was `due`. */
export function latestTime(schedule: Schedule, due: number, now: number): number {
  const { schedule_kind: kind, schedule_value: value } = schedule;
  if (kind === "once") return due;
  if (kind === "interval") return due + Math.floor((now - due) / (Number(value) * minute)) * Number(value) * minute;
  let latest = Math.max(due, now - 9 * day);
  for (let next = nextTime(schedule, latest); next !== null && next <= now; next = nextTime(schedule, next))
    latest = next;
  return latest;
}
