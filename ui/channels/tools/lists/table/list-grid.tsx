/*
 * Draws the table of a list, with only the lines near the view in the document. useShownRows picks
 * the indexes to draw, and each becomes a GroupRow or an ItemRow, while blank rows hold the height
 * of what is left out above and below. The lines, the sort levels and the open cell come in as
 * props, and presses go back out through callbacks, so the grid keeps no copy of them. A key press
 * is first tried as a sideways move between cells and otherwise handed to the handler of
 * useRowFocus.
 */
import { Icon, IconButton, mergeClassNames, useRowFocus, useShownRows } from "@core";
import { ArrowDown, ArrowUp, Plus } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useRef } from "react";
import type { ListColumn, ListItem, ListSortLevel } from "../record";
import { GroupRow, ItemRow, type ItemRowProps } from "./list-rows";

/** A line of the table: an item, or the name above those of a group. */
export type ListLine =
  { kind: "item"; item: ListItem } | { kind: "group"; label: string; count: number; isOpen: boolean };

export interface ListGridProps extends Pick<ItemRowProps, "members" | "hasCheckMarks" | "runs" | "acts"> {
  label: string;
  lines: readonly ListLine[];
  columns: readonly ListColumn[];
  sort: readonly ListSortLevel[];
  onSort: (columnId: string, withShift: boolean) => void;
  onToggleGroup: (label: string) => void;
  /** Absent while a column is being added. */
  onAddColumn?: () => void;
  /**
   * Names the cell being edited by item and column. The editor appears only while that item's line
   * is drawn.
   */
  open: { itemId: string; columnId: string } | null;
  /** The last line, and what stands below the table. */
  lastLine?: ReactNode;
  foot: ReactNode;
}

/**
 * Types not named here fall back to the large column width in widthOf.
 */
const WIDTHS: Readonly<Record<string, string>> = {
  number: "var(--col-sm)",
  checkbox: "var(--col-sm)",
  date: "calc(var(--col-sm) + var(--s-6))",
  user: "calc(var(--col) + var(--s-6))",
  rating: "calc(var(--col) + var(--s-3))",
  select: "var(--col)",
  multi_select: "calc(var(--col) + var(--s-8))",
  ai: "calc(var(--col-lg) + var(--col-sm))",
};
const PRIMARY_WIDTH = "calc(var(--col-lg) + var(--s-4))";

/**
 * A width set on the column wins, even for the primary one: 120 gives "120px". Next comes the
 * primary width, then that of the type. A width of 0 counts as not set.
 */
const widthOf = ({ width, type, isPrimary }: ListColumn) =>
  width ? `${width}px` : isPrimary ? PRIMARY_WIDTH : (WIDTHS[type] ?? "var(--col-lg)");

/** Takes the room that is left: the last one of words, which needs it most. */
const widestOf = (columns: readonly ListColumn[]) =>
  columns.findLast(({ type, width }) => !width && (type === "text" || type === "ai")) ?? columns.at(-1);

/** The table of a list, of any length: only the lines near the view are there. */
export function ListGrid(props: ListGridProps) {
  const { label, lines, columns, members, hasCheckMarks, runs, acts, open, lastLine, foot } = props;
  const frame = useRef<HTMLDivElement>(null);
  const shown = useShownRows(frame, lines.length);
  // Shares the frame and the lines with the hook above and gets its reveal function, as a line may
  // not be drawn yet.
  const toRow = useRowFocus(frame, lines, shown.reveal);
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (!moveAlongRow(event)) toRow(event);
  };
  const widest = widestOf(columns);
  // Adds up all columns, the widest included, so that the one set to "auto" does not lose its
  // usual width when the frame is narrow.
  const leastWidth = `calc(var(--edge) + 2 * var(--ctl-h) + ${columns.map(widthOf).join(" + ")})`;
  // Draws nothing for a height of 0. The cell spans the columns plus the three fixed ones (mark,
  // add, actions): with 4 columns that is 7.
  const gap = (height: number) =>
    height > 0 && (
      <tr aria-hidden className="table-gap">
        <td colSpan={columns.length + 3} style={{ height }} />
      </tr>
    );
  return (
    <div ref={frame} className="table-frame list-table" style={{ minWidth: leastWidth }}>
      <table className="grid" aria-label={label} aria-rowcount={lines.length + 1}>
        <thead>
          <tr>
            <th className="lead" aria-label="Mark" />
            {columns.map((column) => (
              <HeadCell key={column.id} {...props} column={column} isWidest={column === widest} />
            ))}
            <th className="list-end">
              {props.onAddColumn && <IconButton icon={Plus} size="sm" label="Add column" onClick={props.onAddColumn} />}
            </th>
            <th className="list-end" aria-label="Actions" />
          </tr>
        </thead>
        <tbody onKeyDown={onKeyDown}>
          {gap(shown.before)}
          {shown.indexes.map((index) => {
            const line = lines[index];
            // An index with no line behind it draws nothing instead of failing.
            if (!line) return null;
            if (line.kind === "group") {
              // Takes kind out, as GroupRow has no such prop. What remains is plain text, number
              // and boolean, which its memo can compare by value.
              const { kind: _, ...group } = line;
              return (
                <GroupRow
                  key={`group ${line.label}`}
                  {...group}
                  index={index}
                  width={columns.length + 2}
                  onToggle={props.onToggleGroup}
                />
              );
            }
            const { item } = line;
            // Only the row with the open cell gets a column id. The others get undefined, so
            // opening a cell does not by itself make them draw anew.
            return (
              <ItemRow
                key={item.id}
                {...{ item, index, columns, members, hasCheckMarks, runs, acts }}
                openColumn={open?.itemId === item.id ? open.columnId : undefined}
              />
            );
          })}
          {gap(shown.after)}
          {lastLine}
        </tbody>
      </table>
      <div className="list-foot">{foot}</div>
    </div>
  );
}

const SIDEWAYS: Readonly<Record<string, "previousElementSibling" | "nextElementSibling">> = {
  ArrowLeft: "previousElementSibling",
  ArrowRight: "nextElementSibling",
};

/** Left and Right lead from cell to cell. */
function moveAlongRow(event: KeyboardEvent<HTMLElement>): boolean {
  const { key, target, altKey, ctrlKey, metaKey, shiftKey } = event;
  const side = SIDEWAYS[key];
  if (!side || altKey || ctrlKey || metaKey || shiftKey || !(target instanceof Element)) return false;
  // Goes on only if the cell itself has the focus. In a field or button inside it, the arrows keep
  // their own meaning.
  if (!target.matches("td, th")) return false;
  let next = target[side];
  // Steps over cells that cannot be reached by Tab, such as the one that holds the check mark.
  while (next && !(next instanceof HTMLElement && next.tabIndex >= 0)) next = next[side];
  if (next instanceof HTMLElement) next.focus();
  // Also at the end of a row, where the focus stays put: the key counts as handled and does not
  // reach the row handler.
  event.preventDefault();
  return true;
}

interface HeadCellProps extends Pick<ListGridProps, "sort" | "onSort"> {
  column: ListColumn;
  isWidest: boolean;
}

function HeadCell({ column, sort, onSort, isWidest }: HeadCellProps) {
  // For a column that is not sorted this is -1, and sort[-1] is undefined, so no arrow is drawn
  // and aria-sort is "none". Otherwise place + 1 is the level's number, shown only with more than
  // one level: the second reads 2.
  const place = sort.findIndex(({ columnId }) => columnId === column.id);
  const dir = sort[place]?.dir;
  const order = dir && (dir === "asc" ? "ascending" : "descending");
  return (
    <th
      scope="col"
      className={mergeClassNames(column.type === "number" && "n", column.isPrimary && "list-name")}
      style={{ width: isWidest ? "auto" : widthOf(column) }}
      aria-sort={order ?? "none"}
    >
      <button
        type="button"
        title="Click to sort · Shift-click to add a sort level"
        onClick={({ shiftKey }) => onSort(column.id, shiftKey)}
      >
        <span className="cut">{column.name}</span>
        {column.isPrimary && <span className="faint">(primary)</span>}
        {dir && <Icon icon={dir === "asc" ? ArrowUp : ArrowDown} size="sm" />}
        {dir && sort.length > 1 && <span>{place + 1}</span>}
      </button>
    </th>
  );
}
