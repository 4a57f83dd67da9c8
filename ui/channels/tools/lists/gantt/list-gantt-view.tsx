/*
 * Shows the items of a list as bars along a line of days. The user's choice of date columns lives
 * in ListGanttView, which has ganttChart turn items into bars counted in days from the chart's
 * first day. SpanFields changes that choice, and Chart draws the result. Positions reach the style
 * sheet as custom properties in days, so nothing here deals in pixels. Items without a place on
 * the line are listed below the bars.
 */
import { Bones, countText, EmptyState, ListStates, mergeClassNames, Select, useShownPart } from "@core";
import { ChartGantt } from "lucide-react";
import { useMemo, useState } from "react";
import { ByAgent } from "../cells";
import { ItemPin } from "../item-pin";
import { useListItems } from "../items";
import type { ListViewProps } from "../list-view-props";
import { MissingDate } from "../missing-column";
import { daysBetween, isByAgent, itemTitle, type ListColumn, startOfToday } from "../record";
import { UnplacedItems } from "../unplaced-items";
import { type GanttChart, ganttChart, ganttTicks } from "./gantt-chart";
import "./gantt.css";

/**
 * Its value is handed to setEnd like a column's id; since no column is found under it, the bars
 * have no end column.
 */
const NONE = { value: "", label: "— None (1-day bars) —" };

/** A list as a time line. */
export function ListGanttView({ channelSlug, list, columns }: ListViewProps) {
  const { items, loaded } = useListItems({ channelSlug, listId: list.id });
  const dateColumns = columns.filter(({ type }) => type === "date");
  const [startId, setStart] = useState<string | null>(null);
  const [endId, setEnd] = useState<string | null>(null);
  // Before any choice, or when the chosen column is no longer there, the first date column takes
  // over. With no date column at all start is undefined, and the view asks for one.
  const start = dateColumns.find(({ id }) => id === startId) ?? dateColumns[0];
  // Unlike the start, this has no fallback: without an end column each bar is one day long. An
  // item from 10 to 14 January then has length 1 instead of 5.
  const end = dateColumns.find(({ id }) => id === endId);
  // There are three outcomes: null without a date column, an object without bars where no item has
  // a start, and a full chart. The code below tells the last two apart by bars. The columns found
  // are the objects from columns itself, so filtering anew on each render does not by itself undo
  // the memo.
  const chart = useMemo(() => (start ? ganttChart(items, start.id, end?.id ?? null) : null), [items, start, end]);
  return (
    <ListStates
      loaded={loaded}
      isEmpty={!start}
      empty={<MissingDate view="Gantt" />}
      bones={<Bones label="Loading items..." />}
    >
      {start && (dateColumns.length > 1 || hasToday(chart)) && (
        <header className="list-time-head">
          <span className="mark" />
          {dateColumns.length > 1 && (
            <SpanFields start={start} end={end} columns={dateColumns} onStart={setStart} onEnd={setEnd} />
          )}
          <span className="grow" />
          {hasToday(chart) && <span className="list-gantt-key">Today</span>}
        </header>
      )}
      {chart?.bars && <Chart chart={chart} columns={columns} />}
      {chart && !chart.bars && (
        <EmptyState icon={ChartGantt}>
          No items have a valid start date yet.
          {chart.unplaced.length > 0 && (
            <>
              <br />
              {`${chart.unplaced.length} unscheduled item(s).`}
            </>
          )}
        </EmptyState>
      )}
    </ListStates>
  );
}

/**
 * A start column is a precondition, so the fields are drawn only once there is one; the end may be
 * absent.
 */
interface SpanFieldsProps {
  start: ListColumn;
  end: ListColumn | undefined;
  columns: readonly ListColumn[];
  onStart: (id: string) => void;
  onEnd: (id: string) => void;
}

/** Which columns a bar begins and ends with. */
function SpanFields({ start, end, columns, onStart, onEnd }: SpanFieldsProps) {
  // The start column is not offered as an end. If the user moves the start onto the present end
  // column, the end field shows none and the bars become one day long, which agree. The earlier
  // end is still remembered and returns when the start moves away again.
  const options = columns.map(({ id, name }) => ({ value: id, label: name }));
  return (
    <>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the select is the control */}
      <label className="list-beside">
        Start:
        <Select fit value={start.id} options={options} onChange={onStart} />
      </label>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the select is the control */}
      <label className="list-beside">
        End:
        <Select
          fit
          value={end && end !== start ? end.id : ""}
          options={[NONE, ...options.filter(({ value }) => value !== start.id)]}
          onChange={onEnd}
        />
      </label>
    </>
  );
}

/** How many days after the chart's first today is. */
const todayIn = ({ firstDay }: GanttChart) => daysBetween(firstDay, startOfToday());

/**
 * Decides on both the key in the header and the line in the rows, so that the two appear together
 * or not at all.
 */
function hasToday(chart: ReturnType<typeof ganttChart> | null): boolean {
  if (!chart?.bars) return false;
  const today = todayIn(chart);
  // Days count from 0, so the last one is days - 1. A single one-day item on 10 January gives a
  // chart from the 7th to the 13th, 7 days long: the 13th is day 6 and inside, the 14th is day 7
  // and outside.
  return today >= 0 && today < chart.days;
}

function Chart({ chart, columns }: { chart: GanttChart; columns: readonly ListColumn[] }) {
  const { days, bars, unplaced } = chart;
  // May be negative or past the end. That does no harm to the ticks, as their offsets lie within
  // the chart and none will equal it. In a chart with weekly ticks, one is emphasised only if
  // today falls on it.
  const today = todayIn(chart);
  // Only the rows are drawn in part. The scale was worked out from all items beforehand, so it
  // stays put as more rows appear.
  const { shown, end } = useShownPart(bars.length);
  // The half puts the line in the middle of the day: for day 3 it stands at 3.5, while the tick of
  // that day stands at 3. The same element is used again in each row.
  const now = hasToday(chart) && <i className="list-gantt-now" style={{ "--at": today + 0.5 }} />;
  return (
    <div className="scroll list-gantt" style={{ "--days": days }}>
      <div className="list-gantt-row head">
        <span className="list-gantt-name">Item</span>
        <span className="list-gantt-line">
          {ganttTicks(chart).map(({ offset, day, month }) => (
            <i
              key={offset}
              className={mergeClassNames("list-gantt-tick", offset === today && "strong")}
              style={{ "--at": offset }}
            >
              <b>{day}</b> {month}
            </i>
          ))}
        </span>
      </div>
      {bars.slice(0, shown).map(({ item, offset, length }) => {
        const title = itemTitle(item, columns);
        return (
          <div key={item.id} className="list-gantt-row">
            <span className="list-gantt-name" title={title}>
              <span className="cut">{title}</span>
              {isByAgent(item) && <ByAgent />}
            </span>
            <span className="list-gantt-line">
              <i
                className="list-gantt-bar"
                title={`${title} · ${countText(length, "day")}`}
                style={{ "--at": offset, "--long": length }}
              />
              {now}
            </span>
          </div>
        );
      })}
      {end}
      <UnplacedItems
        items={unplaced}
        label={`Unscheduled (${unplaced.length}) — no valid start date or outside the visible range`}
        draw={(item) => <ItemPin key={item.id} item={item} columns={columns} />}
      />
    </div>
  );
}
