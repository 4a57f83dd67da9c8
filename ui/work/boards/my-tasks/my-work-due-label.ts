/*
 * Turns a due date into a short label and a tone by counting calendar days from today; a missing
 * or unreadable date gives null.
 */
import { calendarDay, dayOf, daysBetween, shortDayText } from "../frame/calendar-days";

export interface DueLabel {
  text: string;
  tone: "overdue" | "today" | "soon" | "normal";
}

/** When a task is due, seen from today. */
export function myWorkDueLabel(dueDate: string | null | undefined, now: Date): DueLabel | null {
  const due = calendarDay(dueDate);
  if (!due) return null;
  // Both ends must be midnights: at 15:00 a task due today would otherwise lie 0.625 days back,
  // round to -1 and read "1d overdue".
  const days = daysBetween(dayOf(now), due);
  if (days < 0) return { text: `${-days}d overdue`, tone: "overdue" };
  if (days === 0) return { text: "Today", tone: "today" };
  if (days === 1) return { text: "Tomorrow", tone: "soon" };
  // Six days ahead reads "in 6d"; from seven on the date itself is shown.
  return days < 7 ? { text: `in ${days}d`, tone: "soon" } : { text: shortDayText(due), tone: "normal" };
}
