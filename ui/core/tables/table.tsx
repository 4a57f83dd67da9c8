import { ArrowDown, ArrowUp } from "lucide-react";
import { type KeyboardEvent, type MouseEvent, memo, type ReactNode, useMemo, useRef, useState } from "react";
import { Bones, Icon, ListStates, type ListStatesProps, mergeClassNames } from "../look";
import { usePaneLayout } from "../panes";
import { nextSort, type Sort, type SortValue, sortRows } from "./sort-rows";
import { useRowFocus } from "./use-row-focus";
import { useShownRows } from "./use-shown-rows";
import "./tables.css";

export interface TableColumn<T> {
  title: string;
  /** Tells columns of the same title apart. */
  id?: string;
  /**
   * The name takes the room that is left and is cut where there is too little; its second line is a `sub`. Numbers stand
   * at the end of their column.
   */
  kind?: "name" | "number";
  /** Left out where the table is narrow. A name or a number stays. */
  yields?: boolean;
  cell: (row: T) => ReactNode;
  /** Lets people sort by the column. */
  sortBy?: (row: T) => SortValue;
  /** For a width of its own. */
  className?: string;
}

export interface TableProps<T> {
  /** Names the table. */
  label: string;
  /** Shows the name above the heads. */
  hasCaption?: boolean;
  columns: readonly TableColumn<T>[];
  rows: readonly T[];
  keyOf: (row: T) => string;
  /** What stands in the gutter: an avatar, a mark, a tick box. */
  lead?: (row: T) => ReactNode;
  /** Follows a press on a row, or Enter. */
  onOpen?: (row: T) => void;
  /** The row that is open or in hand. */
  current?: string | null;
  /** What `useLoaded` gives, for a table that is loaded. */
  loaded?: ListStatesProps["loaded"];
  /** Takes the place of a table without rows. */
  empty: ReactNode;
}

/** Below this width columns give way to the names. */
const NARROW_BELOW = 720;

const READY = { value: true, error: null, loading: false, reload: () => undefined };

/**
 * A table of any length, in its four states. Arrows lead from a row's control to the same one of the next row; the head
 * stays in view.
 */
export function Table<T>({ loaded = READY, empty, ...table }: TableProps<T>) {
  const titles = table.columns.map(({ title }) => title);
  return (
    <ListStates
      loaded={loaded}
      isEmpty={table.rows.length === 0}
      empty={empty}
      bones={<Bones shape="table" columns={titles} label={`Loading ${table.label.toLowerCase()}...`} />}
    >
      <FullTable {...table} />
    </ListStates>
  );
}

function FullTable<T>(props: Omit<TableProps<T>, "loaded" | "empty">) {
  const { label, hasCaption, columns, rows, keyOf, lead, onOpen, current } = props;
  const frame = useRef<HTMLDivElement>(null);
  const isNarrow = usePaneLayout(frame, NARROW_BELOW) === "replace";
  const [sort, setSort] = useState<Sort | null>(null);
  const sortBy = columns.find(({ title }) => title === sort?.column)?.sortBy;
  const direction = sort?.direction;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a page makes its columns anew each time
  const sorted = useMemo(
    () => (sortBy && direction ? sortRows(rows, sortBy, direction) : rows),
    [rows, sort?.column, direction],
  );
  const shown = useShownRows(frame, sorted.length);
  const shownColumns = useMemo(
    () => columns.filter(({ kind, yields }) => !isNarrow || kind || !yields),
    [columns, isNarrow],
  );

  const onKeyDown = useRowFocus(frame, sorted, shown.reveal);

  return (
    <div
      ref={frame}
      className={mergeClassNames("table-frame", isNarrow && "tight")}
      style={{ minHeight: shown.height }}
    >
      <table className="grid" aria-label={label} aria-rowcount={sorted.length + 1}>
        {hasCaption && <caption>{label}</caption>}
        <thead>
          <tr>
            {lead && <th className="lead" aria-label="Mark" />}
            {shownColumns.map(({ title, id = title, kind, className, sortBy: isSortable }) => (
              <th
                key={id}
                scope="col"
                className={mergeClassNames(kind === "name" && "wide", kind === "number" && "n", className)}
                aria-sort={isSortable && (sort?.column === title ? sort.direction : "none")}
              >
                {isSortable ? (
                  <button type="button" title="Click to sort" onClick={() => setSort(nextSort(sort, title))}>
                    {title}
                    {sort?.column === title && (
                      <Icon icon={sort.direction === "ascending" ? ArrowUp : ArrowDown} size="sm" />
                    )}
                  </button>
                ) : (
                  title
                )}
              </th>
            ))}
          </tr>
        </thead>
        <tbody onKeyDown={onKeyDown}>
          {shown.before > 0 && (
            <tr aria-hidden className="table-gap">
              <td colSpan={columns.length + 1} style={{ height: shown.before }} />
            </tr>
          )}
          {shown.indexes.map((index) => {
            const row = sorted[index];
            if (row === undefined) return null;
            const key = keyOf(row);
            return (
              <TableRow
                key={key}
                {...{ row, index, lead, onOpen }}
                columns={shownColumns}
                isCurrent={key === current}
              />
            );
          })}
        </tbody>
      </table>
    </div>
  );
}

interface TableRowProps<T> extends Pick<TableProps<T>, "columns" | "lead" | "onOpen"> {
  row: T;
  index: number;
  isCurrent: boolean;
}

function RowCells<T>({ row, index, columns, lead, onOpen, isCurrent }: TableRowProps<T>) {
  const open = ({ type, target, currentTarget, ...event }: MouseEvent<HTMLElement> | KeyboardEvent<HTMLElement>) => {
    const isPressed = type === "click" || ("key" in event && event.key === "Enter" && target === currentTarget);
    // The row's own controls do something else.
    if (isPressed && target instanceof Element && !target.closest("button, a, input, select, label")) onOpen?.(row);
  };
  return (
    <tr
      data-row={index}
      aria-rowindex={index + 2}
      className={isCurrent ? "active" : undefined}
      {...(onOpen && { tabIndex: 0, onClick: open, onKeyDown: open })}
    >
      {lead && <td className="lead">{lead(row)}</td>}
      {columns.map(({ title, id = title, kind, className, cell }) =>
        kind === "name" ? (
          <th key={id} scope="row">
            {cell(row)}
          </th>
        ) : (
          <td key={id} className={mergeClassNames(kind === "number" && "n", className)}>
            {cell(row)}
          </td>
        ),
      )}
    </tr>
  );
}

/** While the table scrolls, only the rows that come into view are drawn. */
const TableRow = memo(RowCells) as typeof RowCells;
