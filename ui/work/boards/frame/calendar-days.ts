import { dateFormat } from "@core";

const DAY = /^(\d{4})-(\d{2})-(\d{2})/;
const DAY_MS = 86_400_000;

/** The local midnight with which the day of a moment begins. */
export const dayOf = (moment: Date): Date => new Date(moment.getFullYear(), moment.getMonth(), moment.getDate());

/** A due date or a sprint's date is a calendar day wherever it is read, whatever time the service adds. */
export function calendarDay(text: string | null | undefined): Date | null {
  const [, year, month, date] = (DAY.exec(text ?? "") ?? []).map(Number);
  if (!year || !month || !date) return null;
  const day = new Date(year, month - 1, date);
  return day.getMonth() === month - 1 ? day : null;
}

/** By the calendar: days of 23 and 25 hours count as one. */
export const addDays = (day: Date, count: number): Date =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate() + count);

export const daysBetween = (from: Date, to: Date): number => Math.round((to.getTime() - from.getTime()) / DAY_MS);

const shortDay = dateFormat(undefined, { month: "short", day: "numeric" });

export const shortDayText = (day: Date): string => shortDay.format(day);
