/*
 * Shows a list as a month and lets items be dragged onto a day. The chosen month gives the grid,
 * the chosen date column sorts the items into days and a rest without a date, and both meet in
 * `Day` by the day's key. That key is also the id of the drop target and the value that a drop
 * writes, so the three must keep one format. Items without a date wait in a list below the month
 * and can be dragged from there.
 */
import { Bones, Button, IconButton, ListStates, mergeClassNames, Select, useKeptFocus } from "@core";
import { useDraggable, useDroppable } from "@dnd-kit/core";
import { ChevronLeft, ChevronRight } from "lucide-react";
import { useCallback, useMemo, useRef, useState } from "react";
import { CardDrag } from "../../../lanes/card-drag";
import { LIFT_KEY } from "../../../lanes/drag-by-key";
import { ItemPin, type ItemPinProps } from "../item-pin";
import { useListItems } from "../items";
import type { ListViewProps } from "../list-view-props";
import { MissingDate } from "../missing-column";
import { itemTitle, type ListItem, parseDateKey, parseLocalDate, toDateKey } from "../record";
import { UnplacedItems } from "../unplaced-items";
import { CALENDAR_MONTH_NAMES, CALENDAR_WEEKDAY_LABELS, type CalendarDay, itemsByDay, monthGrid } from "./month-grid";
import "./calendar.css";

/**
 * Further items of a day are only counted, not drawn, so they cannot be dragged from the month.
 */
const CALENDAR_CHIPS_PER_DAY = 3;

/**
 * Serves as the initial state and again for "Today", so the clock is read anew at each press.
 * Months count from 0, as in `Date`.
 */
const thisMonth = () => {
  const now = new Date();
  return { year: now.getFullYear(), month: now.getMonth() };
};

/** A list as a month: each item on its day. */
export function ListCalendarView({ channelSlug, list, columns }: ListViewProps) {
  const { items, loaded, setValue } = useListItems({ channelSlug, listId: list.id });
  const dateColumns = columns.filter(({ type }) => type === "date");
  const [columnId, setColumn] = useState<string | null>(null);
  // Falls back to the first date column while none is chosen, and also when the chosen one is
  // gone. It is undefined only if the list has no date column.
  const column = dateColumns.find(({ id }) => id === columnId) ?? dateColumns[0];
  const [{ year, month }, setMonth] = useState(thisMonth);
  const grid = useMemo(() => monthGrid(year, month), [year, month]);
  // Depends on the column's id alone, so a new column object with the same id does not sort the
  // items again. Without a column the result goes unused, as `MissingDate` is returned below.
  const { days, unscheduled } = useMemo(() => itemsByDay(items, column?.id ?? ""), [items, column?.id]);

  // A ref is enough here: only the focus callback reads it, and nothing that is drawn depends on
  // it.
  const moved = useRef<string | null>(null);
  const region = useKeptFocus<HTMLDivElement>(
    useCallback(
      (around: readonly HTMLElement[]) =>
        moved.current ? around.at(-1)?.querySelector<HTMLElement>(`[data-item="${CSS.escape(moved.current)}"]`) : null,
      [],
    ),
  );
  if (!column) return <MissingDate view="Calendar" />;

  const go = (months: number) => {
    // `Date` carries the year over: month 11 and one more gives month 0 of the next year, and 0
    // less one gives 11 of the year before. Day 1 exists in every month, so none is skipped.
    const next = new Date(year, month + months, 1);
    setMonth({ year: next.getFullYear(), month: next.getMonth() });
  };
  const itemOf = (id: string) => items.find((item) => item.id === id);
  // Null when the item is gone or its value gives no day.
  const dayOf = (id: string) => parseDateKey(itemOf(id)?.fieldValues[column.id]);
  const drop = (itemId: string, day: string) => {
    // A drop on the item's own day writes nothing. An item without a day has null here, which
    // differs from any key, so it gets its first date.
    if (!itemOf(itemId) || dayOf(itemId) === day) return;
    // Set before the value changes, so that the callback knows the item by the time its old pin
    // goes.
    moved.current = itemId;
    setValue(itemId, column.id, day);
  };
  const title = `${CALENDAR_MONTH_NAMES[month]} ${year}`;
  // Worked out at every render in the same format as the grid's keys, so that `isToday` is a plain
  // comparison of strings.
  const today = toDateKey(new Date());
  return (
    <ListStates loaded={loaded} isEmpty={false} empty={null} bones={<Bones label="Loading items..." />}>
      <CardDrag
        card="item"
        place="day"
        nameOf={(id) => {
          const item = itemOf(id);
          return item ? itemTitle(item, columns) : "The item";
        }}
        placeOf={(id) => dayOf(id) ?? undefined}
        placeName={(day) => parseLocalDate(day)?.toLocaleDateString(undefined, { day: "numeric", month: "long" })}
        onDrop={drop}
        carried={(id) => {
          // A plain `ItemPin`, since a `DraggedPin` would register the same draggable id twice.
          const item = itemOf(id);
          return item && <ItemPin item={item} columns={columns} className="carried" />;
        }}
      >
        <div ref={region} className="scroll">
          <header className="list-time-head">
            <span className="mark" />
            <h3>{title}</h3>
            <IconButton icon={ChevronLeft} label="Previous month" onClick={() => go(-1)} />
            <IconButton icon={ChevronRight} label="Next month" onClick={() => go(1)} />
            <Button kind="quiet" small onClick={() => setMonth(thisMonth())}>
              Today
            </Button>
            <span className="grow" />
            {dateColumns.length > 1 && (
              // biome-ignore lint/a11y/noLabelWithoutControl: the select is the control
              <label className="list-beside">
                Date field:
                <Select
                  fit
                  value={column.id}
                  options={dateColumns.map(({ id, name }) => ({ value: id, label: name }))}
                  onChange={setColumn}
                />
              </label>
            )}
          </header>
          <section className="list-month" aria-label={title}>
            {CALENDAR_WEEKDAY_LABELS.map((label) => (
              <span key={label} className="list-weekday">
                {label}
              </span>
            ))}
            {grid.map((day) => (
              <Day
                key={day.key}
                day={day}
                isToday={day.key === today}
                items={days.get(day.key) ?? []}
                columns={columns}
              />
            ))}
          </section>
          <UnplacedItems
            items={unscheduled}
            label={`Unscheduled (${unscheduled.length}) — drag onto a day to schedule`}
            draw={(item) => <DraggedPin key={item.id} item={item} columns={columns} />}
          />
        </div>
      </CardDrag>
    </ListStates>
  );
}

interface DayProps extends Pick<ItemPinProps, "columns"> {
  day: CalendarDay;
  isToday: boolean;
  items: readonly ListItem[];
}

function Day({ day, isToday, items, columns }: DayProps) {
  // The key comes back as `day` in `drop`. Days of the neighbouring months take drops as well.
  const { setNodeRef, isOver } = useDroppable({ id: day.key });
  // Five items give three pins and "+2 more"; with three or fewer this is zero or negative, and
  // nothing is said.
  const more = items.length - CALENDAR_CHIPS_PER_DAY;
  return (
    <div
      ref={setNodeRef}
      className={mergeClassNames("list-day", !day.isInMonth && "out", isToday && "today", isOver && "target")}
    >
      <span className="list-day-number" aria-current={isToday ? "date" : undefined}>
        {day.number}
      </span>
      {items.slice(0, CALENDAR_CHIPS_PER_DAY).map((item) => (
        <DraggedPin key={item.id} item={item} columns={columns} />
      ))}
      {more > 0 && <span className="meta">{`+${more} more`}</span>}
    </div>
  );
}

/**
 * Used both in the days and among the unscheduled. `itemsByDay` puts an item in just one of them,
 * so its draggable id stays unique.
 */
function DraggedPin({ item, columns }: Pick<ItemPinProps, "item" | "columns">) {
  const { attributes, listeners, setNodeRef, isDragging } = useDraggable({ id: item.id });
  // The empty role description has to follow the spread attributes, or dnd-kit's own would remain.
  return (
    <ItemPin
      item={item}
      columns={columns}
      {...attributes}
      {...listeners}
      ref={setNodeRef}
      data-item={item.id}
      aria-roledescription={undefined}
      aria-keyshortcuts={LIFT_KEY}
      className={isDragging ? "lifted" : undefined}
    />
  );
}
