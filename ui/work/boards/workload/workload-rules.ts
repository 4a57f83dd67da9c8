import { parseEngineTime } from "@core";
import type { CrewlineAgent, CrewlineTask } from "../../../crewline";
import { addDays, calendarDay, dayOf, daysBetween } from "../frame/calendar-days";

export const TIMELINE_DAYS = 21;
const HEATMAP_WEEKS = 3;
const WORKDAYS = 5;
const LANES = 3;
const DAYS_WITHOUT_DUE_DATE = 3;
const NAMED_TASKS = 5;

export type LoadBand = "free" | "some" | "over" | "none";

/** The Monday with which the shown weeks begin. */
export function rangeStart(now: Date): Date {
  const day = dayOf(now);
  return addDays(day, -((day.getDay() + 6) % 7));
}

export const heatmapDays = (start: Date): Date[] =>
  Array.from({ length: HEATMAP_WEEKS * WORKDAYS }, (_, place) =>
    addDays(start, 7 * Math.floor(place / WORKDAYS) + (place % WORKDAYS)),
  );

/** How much of what an agent can do at once is taken; more than 100 is too much. */
export const agentCapacityPercent = ({ currentTasks, maxConcurrentTasks }: CrewlineAgent): number =>
  (currentTasks.length / Math.max(1, maxConcurrentTasks)) * 100;

export function loadBand(percent: number): LoadBand {
  if (percent >= 85) return "over";
  return percent >= 60 ? "some" : "free";
}

/** By the number of tasks on one day. */
export function heatCellBand(count: number): LoadBand {
  if (count === 0) return "none";
  if (count >= 5) return "over";
  return count >= 3 ? "some" : "free";
}

export interface TaskSpan {
  start: Date;
  end: Date;
}

/** The days that a task takes, as far as its dates tell. */
export function taskSpan({ createdAt, dueDate }: CrewlineTask, now: Date): TaskSpan {
  const due = calendarDay(dueDate);
  const created = parseEngineTime(createdAt);
  const start = created === null ? (!createdAt && due) || dayOf(now) : dayOf(new Date(created));
  const end = due ?? addDays(start, DAYS_WITHOUT_DUE_DATE);
  return { start, end: end.getTime() < start.getTime() ? start : end };
}

export const isActiveOn = ({ start, end }: TaskSpan, day: Date): boolean => start <= day && day <= end;

export interface TimelineBar {
  /** In days of the window. */
  from: number;
  days: number;
}

/** Where a task lies in the shown weeks; null outside of them. */
export function timelineBarGeometry({ start, end }: TaskSpan, windowStart: Date): TimelineBar | null {
  const from = daysBetween(windowStart, start);
  const to = Math.min(daysBetween(windowStart, end), TIMELINE_DAYS - 1);
  if (to < 0 || from >= TIMELINE_DAYS) return null;
  const first = Math.max(0, from);
  return { from: first, days: to - first + 1 };
}

/** Bars of one agent lie one below the other, in the order of its tasks. */
export const laneOf = (place: number): number => place % LANES;

/** What a day of an agent holds, for the pointer. */
export function dayTitle(name: string, date: string, titles: readonly string[]): string {
  const { length } = titles;
  if (length === 0) return `${name} · ${date} · no tasks`;
  const rest = length > NAMED_TASKS ? [`…+${length - NAMED_TASKS}`] : [];
  const lines = titles.slice(0, NAMED_TASKS).map((title) => `• ${title}`);
  return [`${name} · ${date} · ${length} task${length > 1 ? "s" : ""}`, ...lines, ...rest].join("\n");
}

/** The service's average, or that of the agents on screen where it gives none. */
export function averageLoad(average: number, agents: readonly CrewlineAgent[]): number {
  if (average !== 0) return Math.round(average);
  const present = agents.filter(({ status }) => status !== "offline");
  const sum = present.reduce((total, agent) => total + agentCapacityPercent(agent), 0);
  return present.length ? Math.round(sum / present.length) : 0;
}
