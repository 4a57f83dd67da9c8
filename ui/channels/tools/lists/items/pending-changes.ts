import { isEmptyCellValue, type ListItem } from "../record";

/** Where a value stands; without a column it is the item's check mark. */
export interface CellPlace {
  itemId: string;
  columnId: string | null;
}

export const cellKey = ({ itemId, columnId }: CellPlace): string => JSON.stringify([itemId, columnId]);

interface PendingCell extends CellPlace {
  value: unknown;
  /** The number of its newest write. */
  newest: number;
  /** Whether that one still runs, so that its value shows. */
  isShown: boolean;
  /** The numbers of those that have no answer yet. */
  running: ReadonlySet<number>;
  /** The number of the newest write that the engine took over. */
  accepted: number;
}

/**
 * What the user has changed in a list and the engine has not answered yet. It lies over the items as the engine is known
 * to hold them, so that a refused change need not be taken back: it only no longer covers them.
 */
export interface PendingChanges {
  cells: ReadonlyMap<string, PendingCell>;
  removed: ReadonlySet<string>;
}

export const NOTHING_PENDING: PendingChanges = { cells: new Map(), removed: new Set() };

export function withCellValue(item: ListItem, columnId: string | null, value: unknown): ListItem {
  if (columnId === null) return { ...item, completed: value === true };
  return { ...item, fieldValues: { ...item.fieldValues, [columnId]: value } };
}

export function startWrite(pending: PendingChanges, place: CellPlace, value: unknown, write: number): PendingChanges {
  const key = cellKey(place);
  const { running = [], accepted = 0 } = pending.cells.get(key) ?? {};
  const cell = { ...place, value, newest: write, isShown: true, running: new Set([...running, write]), accepted };
  return { ...pending, cells: new Map(pending.cells).set(key, cell) };
}

export interface EndedWrite {
  pending: PendingChanges;
  /** The user has written nothing else there since. */
  isNewest: boolean;
  /** The engine took the value over, and nothing newer in its place. */
  isNews: boolean;
}

/** Null where the session of who wrote it has ended. */
export function endWrite(
  pending: PendingChanges,
  place: CellPlace,
  write: number,
  isAccepted: boolean,
): EndedWrite | null {
  const key = cellKey(place);
  const cell = pending.cells.get(key);
  if (!cell?.running.has(write)) return null;
  const cells = new Map(pending.cells);
  const isNewest = cell.newest === write;
  const isNews = isAccepted && write > cell.accepted;
  const running = new Set(cell.running);
  running.delete(write);
  if (running.size === 0) cells.delete(key);
  else {
    const accepted = isNews ? write : cell.accepted;
    cells.set(key, { ...cell, running, accepted, isShown: cell.isShown && !isNewest });
  }
  return { pending: { ...pending, cells }, isNewest, isNews };
}

/** The items as the user left them. */
export function withPending(items: readonly ListItem[], { cells, removed }: PendingChanges): readonly ListItem[] {
  const changed = new Map<string, PendingCell[]>();
  for (const cell of cells.values())
    if (cell.isShown) changed.set(cell.itemId, [...(changed.get(cell.itemId) ?? []), cell]);
  if (changed.size === 0 && removed.size === 0) return items;
  return items.flatMap((item) => {
    if (removed.has(item.id)) return [];
    const written = changed.get(item.id) ?? [];
    return [written.reduce((shown, { columnId, value }) => withCellValue(shown, columnId, value), item)];
  });
}

const isEqual = (one: unknown, other: unknown): boolean =>
  one === other || (typeof one === "object" && JSON.stringify(one) === JSON.stringify(other));

/** Whether nobody could tell two values of a cell apart. */
export const isSameValue = (one: unknown, other: unknown): boolean =>
  isEqual(one, other) || (isEmptyCellValue(one) && isEmptyCellValue(other));

/** An item that is as it was stays the same record, and so does its row. */
export function keepUnchanged(before: readonly ListItem[], now: readonly ListItem[]): readonly ListItem[] {
  const known = new Map(before.map((item) => [item.id, item]));
  const kept = now.map((item) => {
    const old = known.get(item.id);
    return old && isSame(old, item) ? old : item;
  });
  return kept.length === before.length && kept.every((item, index) => item === before[index]) ? before : kept;
}

function isSame(one: ListItem, other: ListItem): boolean {
  const values = Object.entries(one.fieldValues).filter(([, value]) => value !== null);
  return (
    one.completed === other.completed &&
    one.createdByType === other.createdByType &&
    values.length === Object.keys(other.fieldValues).length &&
    values.every(([id, value]) => isEqual(value, other.fieldValues[id]))
  );
}
