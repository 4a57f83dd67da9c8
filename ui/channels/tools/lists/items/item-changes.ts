import { changeShared, failureText, invalidate, RequestError, showToast } from "@core";
import { changeItem, deleteItem, type ItemChange, LIST_DETAIL, type ListPlace } from "../record";
import {
  changesOf,
  itemAt,
  LIST_ITEMS,
  listChanges,
  placeKey,
  type Refused,
  update,
  valueAt,
  without,
} from "./change-store";
import { nameOfRefused } from "./change-words";
import { inTurn } from "./in-turn";
import { forgetValue, keepValue, keptValues, type WrittenValue } from "./kept-values";
import { type CellPlace, cellKey, endWrite, isSameValue, startWrite, withCellValue } from "./pending-changes";

/** How many screens show a list; where none does, a refusal is told in passing. */
const viewers = new Map<string, number>();
export function watchList(place: ListPlace): () => void {
  const key = placeKey(place);
  const count = (by: number) => viewers.set(key, (viewers.get(key) ?? 0) + by);
  count(1);
  return () => void count(-1);
}

function refuse(place: ListPlace, key: string, failure: unknown, refusal: Omit<Refused, "reason">): void {
  const reason = failureText(failure);
  // Somebody has deleted what was changed: nobody is told of that otherwise.
  if (failure instanceof RequestError && failure.status === 404) {
    invalidate(LIST_ITEMS, place);
    invalidate(LIST_DETAIL, place);
  }
  update(place, ({ refused }) => ({ refused: new Map(refused).set(key, { ...refusal, reason }) }));
  if (!viewers.get(placeKey(place)))
    showToast(`${nameOfRefused(refusal)} was not saved in its list. ${reason}`, { tone: "danger" });
}

let writes = 0;

interface Sent {
  failure?: unknown;
  /** Whether what came of it still matters: the user has written nothing else there since. */
  isNewest: boolean;
  /** What somebody else had written there and nobody knew of yet. */
  theirs?: unknown;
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
  const changeNow = (): ItemChange => {
    if (columnId === null) return { completed: value === true };
    const known = itemAt(place, itemId);
    return {
      fieldValues: { [columnId]: value },
      ...(known && { before: { [columnId]: known.fieldValues[columnId] ?? null } }),
    };
  };
  const isOutdated = () => changesOf(listChanges.getState(), place).cells.get(cellKey(cell))?.newest !== write;
  try {
    const overtaken = await inTurn(`${placeKey(place)} ${cellKey(cell)}`, async () =>
      isOutdated() ? null : await changeItem(place, itemId, changeNow()),
    );
    return { isNewest: end(overtaken !== null), theirs: overtaken?.[columnId ?? ""] };
  } catch (failure) {
    return { failure, isNewest: end(false) };
  }
}

/** Shows a value at once and sends it. A refusal takes it back and is raised. */
export async function sendCell(place: ListPlace, cell: CellPlace, value: unknown): Promise<void> {
  const { failure } = await send(place, cell, value);
  if (failure) throw failure;
}

/** The same for who waits for nothing: a refused value stays at hand, to be sent again. */
export async function changeCell(place: ListPlace, cell: CellPlace, { value, before }: WrittenValue): Promise<void> {
  const now = valueAt(place, cell);
  const isKnown = [before, value].some((known) => isSameValue(known, now));
  if (!isKnown && itemAt(place, cell.itemId)) noteOvertaken(place, cell, now);
  keepValue(place, cell, { value, before });
  const { failure, isNewest, theirs } = await send(place, cell, value);
  if (!isNewest) return;
  if (theirs !== undefined) noteOvertaken(place, cell, theirs);
  if (failure) refuse(place, cellKey(cell), failure, atHand(place, cell, value));
  else forgetValue(place, cellKey(cell));
}

function atHand(place: ListPlace, cell: CellPlace, value: unknown): Omit<Refused, "reason"> {
  const before = valueAt(place, cell);
  return { written: { value }, again: () => void changeCell(place, cell, { value, before }) };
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
    const recovered = { ...atHand(place, cell, value), reason };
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
    if (end()) refuse(place, key, failure, { again: () => void removeItem(place, itemId) });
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
function noteOvertaken(place: ListPlace, cell: CellPlace, theirs: unknown): void {
  const key = cellKey(cell);
  const restore = () => {
    forgetOvertaken(place, key);
    setCell(place, cell, theirs);
  };
  update(place, ({ overtaken }) => ({ overtaken: new Map(overtaken).set(key, { value: theirs, restore }) }));
}

export const forgetOvertaken = (place: ListPlace, key: string): void =>
  update(place, ({ overtaken }) => ({ overtaken: without(overtaken, key) }));
