import type { DndSchedule } from "@shared/bridge";

/** In the order in which they are shown and stored. */
export const DND_WEEKDAYS = [
  { key: "mon", letter: "M", name: "Monday" },
  { key: "tue", letter: "T", name: "Tuesday" },
  { key: "wed", letter: "W", name: "Wednesday" },
  { key: "thu", letter: "T", name: "Thursday" },
  { key: "fri", letter: "F", name: "Friday" },
  { key: "sat", letter: "S", name: "Saturday" },
  { key: "sun", letter: "S", name: "Sunday" },
] as const;

export type DndWeekday = (typeof DND_WEEKDAYS)[number]["key"];

const joinDays = (isIn: (day: DndWeekday) => boolean) =>
  DND_WEEKDAYS.map(({ key }) => key)
    .filter(isIn)
    .join(",");

/** What holds until the host has said otherwise. */
export const DEFAULT_DND_SCHEDULE: DndSchedule = {
  enabled: 0,
  start_time: "22:00",
  end_time: "08:00",
  days: joinDays(() => true),
};

export const hasDay = (days: string, day: DndWeekday): boolean => days.split(",").includes(day);

/** The stored days with one more or one less, in week order. */
export const toggleDay = (days: string, toggled: DndWeekday): string =>
  joinDays((day) => hasDay(days, day) !== (day === toggled));
