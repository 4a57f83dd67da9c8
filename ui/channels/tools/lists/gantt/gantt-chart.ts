import { addDays, daysBetween, type ListItem, parseLocalDate } from "../record";

export const GANTT_MONTH_LABELS = [
  ...["Jan", "Feb", "Mar", "Apr", "May", "Jun"],
  ...["Jul", "Aug", "Sep", "Oct", "Nov", "Dec"],
];
const GANTT_PAD_DAYS = 3;
/** One wrong year must not make a chart of a thousand screens. */
const GANTT_MAX_SPAN_DAYS = 370;
const DAILY_TICKS_UP_TO = 45;

export interface GanttBar {
  item: ListItem;
  /** In days from the chart's first. */
  offset: number;
  length: number;
}

export interface GanttChart {
  firstDay: Date;
  /** How many days it shows. */
  days: number;
  bars: GanttBar[];
  /** Without a start, then those that begin after the last day. */
  unplaced: ListItem[];
}

/** Null where no item has a start. */
export function ganttChart(
  items: readonly ListItem[],
  startColumn: string,
  endColumn: string | null,
): GanttChart | { unplaced: ListItem[]; bars?: never } {
  const unplaced: ListItem[] = [];
  const spans: { item: ListItem; start: Date; end: Date }[] = [];
  for (const item of items) {
    const start = parseLocalDate(item.fieldValues[startColumn]);
    const end = endColumn === null ? null : parseLocalDate(item.fieldValues[endColumn]);
    if (start) spans.push({ item, start, end: end && end > start ? end : start });
    else unplaced.push(item);
  }
  if (spans.length === 0) return { unplaced };

  const earliest = spans.reduce((found, { start }) => Math.min(found, start.getTime()), Number.POSITIVE_INFINITY);
  const latest = spans.reduce((found, { end }) => Math.max(found, end.getTime()), earliest);
  const firstDay = addDays(new Date(earliest), -GANTT_PAD_DAYS);
  const lastDay = addDays(new Date(latest), GANTT_PAD_DAYS);
  const days = Math.min(daysBetween(firstDay, lastDay), GANTT_MAX_SPAN_DAYS) + 1;
  const bars: GanttBar[] = [];
  for (const { item, start, end } of spans) {
    const offset = daysBetween(firstDay, start);
    if (offset < days) bars.push({ item, offset, length: daysBetween(start, end) + 1 });
    else unplaced.push(item);
  }
  return { firstDay, days, bars, unplaced };
}

/** The days that are named above the chart. */
export function ganttTicks({ firstDay, days }: GanttChart) {
  const step = days <= DAILY_TICKS_UP_TO ? 1 : 7;
  return Array.from({ length: Math.ceil(days / step) }, (_, index) => {
    const date = addDays(firstDay, index * step);
    return { offset: index * step, day: date.getDate(), month: GANTT_MONTH_LABELS[date.getMonth()] ?? "" };
  });
}
