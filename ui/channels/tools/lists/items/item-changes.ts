import {
  changeShared,
  createUserStore,
  failureText,
  invalidate,
  RequestError,
  readShared,
  sharedQuery,
  showToast,
} from "@core";
import { cellText, changeItem, deleteItem, LIST_DETAIL, type ListItem, type ListPlace, loadItems } from "../record";
import { inTurn } from "./in-turn";
import { forgetValue, keepValue, keptValues, type WrittenValue } from "./kept-values";
import {
  type CellPlace,
  cellKey,
  endWrite,
  isSameValue,
  keepUnchanged,
  NOTHING_PENDING,
  type PendingChanges,
  startWrite,
  withCellValue,
} from "./pending-changes";

/** The items of a list as the engine is known to hold them. */
export const LIST_ITEMS = sharedQuery(
  "channel list's items",
  async (place: ListPlace, signal): Promise<readonly ListItem[]> => {
    const now = await loadItems(place, signal);
    return keepUnchanged(readShared(LIST_ITEMS, place) ?? [], now);
  },
);

interface Refused {
  /** What was to change, so that nothing typed is gone for good. */
  what: string;
  reason: string;
  again: () => void;
}

/** What somebody else had written into a cell while the user typed there. */
interface Overtaken {
  text: string;
  restore: () => void;
}

export interface ListChanges extends PendingChanges {
  /** Changes that the engine did not take, by cell. They wait for the user: what they typed must not be lost. */
  refused: ReadonlyMap<string, Refused>;
  overtaken: ReadonlyMap<string, Overtaken>;
}

export const NO_CHANGES: ListChanges = { ...NOTHING_PENDING, refused: new Map(), overtaken: new Map() };

type Changes = Readonly<Record<string, ListChanges>>;
export const listChanges = createUserStore((): Changes => ({}));

const placeKey = ({ channelSlug, listId }: ListPlace) => `${channelSlug}/${listId}`;
export const changesOf = (changes: Changes, place: ListPlace): ListChanges => changes[placeKey(place)] ?? NO_CHANGES;

function update(place: ListPlace, change: (changes: ListChanges) => Partial<ListChanges>): void {
  listChanges.setState((all) => {
    const before = changesOf(all, place);
    return { [placeKey(place)]: { ...before, ...change(before) } };
  });
}

const without = <V>(entries: ReadonlyMap<string, V>, key: string) => {
  const rest = new Map(entries);
  rest.delete(key);
  return rest;
};

/** How many screens show a list; where none does, a refusal is told in passing. */
const viewers = new Map<string, number>();
export function watchList(place: ListPlace): () => void {
  const key = placeKey(place);
  const count = (by: number) => viewers.set(key, (viewers.get(key) ?? 0) + by);
  count(1);
  return () => void count(-1);
}

function refuse(place: ListPlace, key: string, what: string, failure: unknown, again: () => void): void {
  const reason = failureText(failure);
  // Somebody has deleted what was changed: nobody is told of that otherwise.
  if (failure instanceof RequestError && failure.status === 404) {
    invalidate(LIST_ITEMS, place);
    invalidate(LIST_DETAIL, place);
  }
  update(place, ({ refused }) => ({ refused: new Map(refused).set(key, { what, reason, again }) }));
  if (!viewers.get(placeKey(place))) showToast(`${what} was not saved in its list. ${reason}`, { tone: "danger" });
}

const nameOf = (value: unknown): string => {
  const text = cellText(value);
  return typeof value !== "boolean" && text ? `“${text}”` : "A change";
};

const itemAt = (place: ListPlace, itemId: string): ListItem | undefined =>
  readShared(LIST_ITEMS, place)?.find(({ id }) => id === itemId);

/** What stands in a cell: what the user has just written there, or what the engine is known to hold. */
function valueAt(place: ListPlace, cell: CellPlace): unknown {
  const mine = changesOf(listChanges.getState(), place).cells.get(cellKey(cell));
  if (mine?.isShown) return mine.value;
  const item = itemAt(place, cell.itemId);
  return cell.columnId === null ? item?.completed : item?.fieldValues[cell.columnId];
}

let writes = 0;

interface Sent {
  failure?: unknown;
  /** Whether what came of it still matters: the user has written nothing else there since. */
  isNewest: boolean;
}

async function send(place: ListPlace, cell: CellPlace, value: unknown): Promise<Sent> {
  const { itemId, columnId } = cell;
  const write = ++writes;
  update(place, (changes) => ({
    ...startWrite(changes, cell, value, write),
    refused: without(changes.refused, cellKey(cell)),
  }));
  const end = (isAccepted: boolean): boolean => {
    const ended = endWrite(changesOf(listChanges.getState(), place), cell, write, isAccepted);
    if (ended?.isNews)
      changeShared(LIST_ITEMS, place, (items) =>
        items.map((item) => (item.id === itemId ? withCellValue(item, columnId, value) : item)),
      );
    if (ended) update(place, () => ended.pending);
    return ended?.isNewest ?? false;
  };
  const change = columnId === null ? { completed: value === true } : { fieldValues: { [columnId]: value } };
  const isOvertaken = () => changesOf(listChanges.getState(), place).cells.get(cellKey(cell))?.newest !== write;
  try {
    const isSent = await inTurn(`${placeKey(place)} ${cellKey(cell)}`, async () => {
      if (isOvertaken()) return false;
      await changeItem(place, itemId, change);
      return true;
    });
    if (!isSent) return { isNewest: end(false) };
  } catch (failure) {
    return { failure, isNewest: end(false) };
  }
  return { isNewest: end(true) };
}

/** Shows a value at once and sends it. A refusal takes it back and is raised. */
export async function sendCell(place: ListPlace, cell: CellPlace, value: unknown): Promise<void> {
  const { failure } = await send(place, cell, value);
  if (failure) throw failure;
}

/** The same for who waits for nothing: a refused value stays at hand, to be sent again. */
export async function changeCell(place: ListPlace, cell: CellPlace, { value, before }: WrittenValue): Promise<void> {
  noteOvertaken(place, cell, value, before);
  keepValue(place, cell, { value, before });
  const { failure, isNewest } = await send(place, cell, value);
  if (!isNewest) return;
  if (failure) refuse(place, cellKey(cell), nameOf(value), failure, sendingAgain(place, cell, value));
  else forgetValue(place, cellKey(cell));
}

function sendingAgain(place: ListPlace, cell: CellPlace, value: unknown): () => void {
  const before = valueAt(place, cell);
  return () => void changeCell(place, cell, { value, before });
}

/** For a change that takes no time, so that nobody else can have written there meanwhile. */
export const setCell = (place: ListPlace, cell: CellPlace, value: unknown): void =>
  void changeCell(place, cell, { value, before: valueAt(place, cell) });

/** The user has typed nothing after all. What was refused before stays at hand. */
export function dropTyped(place: ListPlace, cell: CellPlace): void {
  const key = cellKey(cell);
  if (!changesOf(listChanges.getState(), place).refused.has(key)) forgetValue(place, key);
}

/** Puts what the engine did not get before the program ended at hand again. */
export function recoverChanges(place: ListPlace): void {
  const { cells, refused } = changesOf(listChanges.getState(), place);
  for (const { value, before, ...cell } of keptValues(place)) {
    const key = cellKey(cell);
    if (cells.has(key) || refused.has(key)) continue;
    const now = valueAt(place, cell);
    if (!itemAt(place, cell.itemId) || isSameValue(now, value)) {
      forgetValue(place, key);
      continue;
    }
    const reason = isSameValue(now, before)
      ? "The program ended before this was stored."
      : "Somebody else has written there since.";
    const recovered = { what: nameOf(value), reason, again: sendingAgain(place, cell, value) };
    update(place, (changes) => ({ refused: new Map(changes.refused).set(key, recovered) }));
  }
}

/** The item goes at once, and comes back to its place when the engine keeps it. */
export async function removeItem(place: ListPlace, itemId: string): Promise<void> {
  const key = JSON.stringify([itemId]);
  update(place, ({ removed, refused }) => ({
    removed: new Set(removed).add(itemId),
    refused: without(refused, key),
  }));
  /** False where the session of who removed it has ended. */
  const end = (): boolean => {
    const removed = new Set(changesOf(listChanges.getState(), place).removed);
    const isOurs = removed.delete(itemId);
    if (isOurs) update(place, () => ({ removed }));
    return isOurs;
  };
  try {
    await deleteItem(place, itemId);
  } catch (failure) {
    if (end()) refuse(place, key, "A deletion", failure, () => void removeItem(place, itemId));
    return;
  }
  changeShared(LIST_ITEMS, place, (items) => items.filter(({ id }) => id !== itemId));
  // It counts the items.
  invalidate(LIST_DETAIL, place);
  end();
}

export function tryAgain(place: ListPlace): void {
  const { refused } = changesOf(listChanges.getState(), place);
  for (const { again } of refused.values()) again();
}

export function giveUp(place: ListPlace): void {
  for (const key of changesOf(listChanges.getState(), place).refused.keys()) forgetValue(place, key);
  update(place, () => ({ refused: new Map() }));
}

/** The last word counts, but what somebody else has written there meanwhile must not be lost unseen. */
function noteOvertaken(place: ListPlace, cell: CellPlace, value: unknown, before: unknown): void {
  const theirs = valueAt(place, cell);
  if (!itemAt(place, cell.itemId) || [before, value].some((known) => isSameValue(known, theirs))) return;
  const key = cellKey(cell);
  const restore = () => {
    forgetOvertaken(place, key);
    setCell(place, cell, theirs);
  };
  update(place, ({ overtaken }) => ({ overtaken: new Map(overtaken).set(key, { text: cellText(theirs), restore }) }));
}

export const forgetOvertaken = (place: ListPlace, key: string): void =>
  update(place, ({ overtaken }) => ({ overtaken: without(overtaken, key) }));
