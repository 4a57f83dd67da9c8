/*
 * Works out which days a month's page shows and which items belong to each. Both functions name a
 * day by the same kind of key, so a caller can look up a grid day in the map.
 */
import { addDays, type ListItem, parseDateKey, toDateKey } from "../record";

export const CALENDAR_WEEKDAY_LABELS = ["Mon", "Tue", "Wed", "Thu", "Fri", "Sat", "Sun"];
export const CALENDAR_MONTH_NAMES = [
  ...["January", "February", "March", "April", "May", "June"],
  ...["July", "August", "September", "October", "November", "December"],
];

export interface CalendarDay {
  key: string;
  /** Of the month. */
  number: number;
  isInMonth: boolean;
}

/** The weeks that hold a month, from Monday on. */
export function monthGrid(year: number, month: number): CalendarDay[] {
  const first = new Date(year, month, 1);
  // `getDay` counts from Sunday as 0; this turns it so that Monday is 0 and Sunday 6.
  const lead = (first.getDay() + 6) % 7;
  // Day 0 of the next month is the last day of this one.
  const length = new Date(year, month + 1, 0).getDate();
  // A month of 31 days from a Wednesday has a lead of 2: 33 days, rounded up to 35.
  const count = Math.ceil((lead + length) / 7) * 7;
  return Array.from({ length: count }, (_, index) => {
    const date = addDays(first, index - lead);
    return { key: toDateKey(date), number: date.getDate(), isInMonth: date.getMonth() === first.getMonth() };
  });
}

/** The items of each day, and those without one. */
export function itemsByDay(items: readonly ListItem[], columnId: string) {
  const days = new Map<string, ListItem[]>();
  const unscheduled: ListItem[] = [];
  for (const item of items) {
    const key = parseDateKey(item.fieldValues[columnId]);
    // Days without items get no entry in the map.
    const day = key === null ? unscheduled : (days.get(key) ?? []);
    day.push(item);
    if (key !== null) days.set(key, day);
  }
  return { days, unscheduled };
}
