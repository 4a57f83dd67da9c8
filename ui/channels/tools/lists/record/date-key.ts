const DAY_MS = 86_400_000;

const twoDigits = (number: number) => String(number).padStart(2, "0");

/** A day by the local calendar, as "2026-04-09". */
export const toDateKey = (date: Date): string =>
  [String(date.getFullYear()).padStart(4, "0"), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join("-");

/** Local midnight of the day that a value names; whatever time or zone follows it does not count. */
export function parseLocalDate(value: unknown): Date | null {
  const [, year, month, day] = (typeof value === "string" && /^(\d{4})-(\d{2})-(\d{2})/.exec(value)) || [];
  if (!year || !month || !day) return null;
  const date = new Date(2000, 0, 1);
  // The constructor would take the year 0026 for 1926.
  date.setFullYear(Number(year), Number(month) - 1, Number(day));
  return date.getMonth() === Number(month) - 1 && date.getDate() === Number(day) ? date : null;
}

export const parseDateKey = (value: unknown): string | null =>
  typeof value === "string" && parseLocalDate(value) ? value.slice(0, 10) : null;

/** Rounded: the days on which the clock changes are shorter or longer. */
export const daysBetween = (from: Date, to: Date): number => Math.round((to.getTime() - from.getTime()) / DAY_MS);

export function addDays(date: Date, days: number): Date {
  const moved = new Date(date);
  moved.setDate(moved.getDate() + days);
  return moved;
}

export function startOfToday(): Date {
  const today = new Date();
  today.setHours(0, 0, 0, 0);
  return today;
}
