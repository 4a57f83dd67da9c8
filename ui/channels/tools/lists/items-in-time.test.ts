/*
 * Tests the date arithmetic behind the calendar and the Gantt chart, and the check for image
 * addresses. They call the plain functions directly and render nothing.
 */
import { expect, it, test } from "vitest";
import { itemsByDay, monthGrid } from "./calendar/month-grid";
import { ganttChart, ganttTicks } from "./gantt/gantt-chart";
import { isImageUrl, type ListItem, parseDateKey } from "./record";

/**
 * The values are unknown on purpose, so that tests can put in text that is no date, or null.
 */
const item = (id: string, start: unknown, end?: unknown): ListItem => ({
  ...{ id, fieldValues: { start, end }, completed: false, createdByType: "user" },
});

test.each<[value: unknown, day: string | null]>([
  ["2024-02-29", "2024-02-29"],
  ["2024-02-30", null],
  ["2024-2-5", null],
  ["2024-03-05T23:30:00Z", "2024-03-05"],
  [20240305, null],
  ["0026-03-05", "0026-03-05"],
])("%j lies on %s", (value, day) => expect(parseDateKey(value)).toBe(day));

// Months count from 0, and weeks begin on Monday. February 2021 starts on a Monday and has 28
// days, so 4 weeks suffice; October 2022 starts on a Saturday and needs 6.
test.each<[year: number, month: number, weeks: number, first: string]>([
  [2021, 1, 4, "2021-02-01"],
  [2022, 9, 6, "2022-09-26"],
  [2026, 3, 5, "2026-03-30"],
])("the grid of %i-%i has %i weeks from %s on", (year, month, weeks, first) => {
  const days = monthGrid(year, month);
  expect([days.length / 7, days[0]?.key, days.filter(({ isInMonth }) => isInMonth)[0]?.number]).toEqual([
    ...[weeks, first, 1],
  ]);
});

it("puts items on their days in the order in which they came", () => {
  const { days, unscheduled } = itemsByDay(
    [item("b", "2026-04-09"), item("x", "soon"), item("a", "2026-04-09T08:00")],
    "start",
  );
  expect(days.get("2026-04-09")?.map(({ id }) => id)).toEqual(["b", "a"]);
  expect(unscheduled.map(({ id }) => id)).toEqual(["x"]);
});

it("draws a bar from start to end, over a change of the clock, and never backwards", () => {
  // The chart begins 3 days before the earliest start, on 25 March, and ends 3 days after the
  // latest end, on 2 April: 9 days. The first bar is thus at 3 with both its ends counted, and the
  // one that ends before it starts is cut to a single day. In much of Europe the clocks change on
  // 29 March, so one of these days has only 23 hours.
  const chart = ganttChart(
    [item("one", "2026-03-28", "2026-03-30"), item("back", "2026-03-29", "2026-03-01"), item("none", null)],
    "start",
    "end",
  );
  expect(chart.bars?.map(({ offset, length }) => [offset, length])).toEqual([
    [3, 3],
    [4, 1],
  ]);
  expect(chart.unplaced.map(({ id }) => id)).toEqual(["none"]);
  expect(chart.bars && [chart.days, ganttTicks(chart).length]).toEqual([9, 9]);
});

it("leaves out what begins a year later, so that one wrong date costs nothing", () => {
  // The span is capped at 370 days, plus one for the first day, which gives 371. Above 45 days the
  // ticks are weekly, and 371 / 7 is 53.
  const chart = ganttChart([item("now", "2026-01-10"), item("typo", "2062-01-10")], "start", null);
  expect(chart.unplaced.map(({ id }) => id)).toEqual(["typo"]);
  expect(chart.bars && [chart.days, ganttTicks(chart).length]).toEqual([371, 53]);
  expect(ganttChart([item("none", "")], "start", null).bars).toBeUndefined();
});

// A query after the file name does no harm, but an ending that stands only in the fragment does
// not count.
test.each([
  ["https://pictures.example/14.PNG?size=2", true],
  ["pictures.example/14.png", false],
  ["https://pictures.example/14.pdf#.png", false],
])("%s is a picture: %s", (address, is) => expect(isImageUrl(address)).toBe(is));
