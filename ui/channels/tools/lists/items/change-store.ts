import { createUserStore, readShared, sharedQuery } from "@core";
import { type ListItem, type ListPlace, loadItems } from "../record";
import { type CellPlace, cellKey, keepUnchanged, NOTHING_PENDING, type PendingChanges } from "./pending-changes";

/** The items of a list as the engine is known to hold them. */
export const LIST_ITEMS = sharedQuery(
  "channel list's items",
  async (place: ListPlace, signal): Promise<readonly ListItem[]> => {
    const now = await loadItems(place, signal);
    return keepUnchanged(readShared(LIST_ITEMS, place) ?? [], now);
  },
);

export interface Refused {
  /** What was to stand in a cell, so that nothing typed is gone for good. Absent for a deletion. */
  written?: { value: unknown };
  reason: string;
  again: () => void;
}

/** What somebody else had written into a cell while the user typed there. */
export interface Overtaken {
  value: unknown;
  restore: () => void;
}

interface ListChanges extends PendingChanges {
  /** Changes that the engine did not take, by cell. They wait for the user: what they typed must not be lost. */
  refused: ReadonlyMap<string, Refused>;
  overtaken: ReadonlyMap<string, Overtaken>;
}

const NO_CHANGES: ListChanges = { ...NOTHING_PENDING, refused: new Map(), overtaken: new Map() };

type Changes = Readonly<Record<string, ListChanges>>;
export const listChanges = createUserStore((): Changes => ({}));

export const placeKey = ({ channelSlug, listId }: ListPlace) => `${channelSlug}/${listId}`;
export const changesOf = (changes: Changes, place: ListPlace): ListChanges => changes[placeKey(place)] ?? NO_CHANGES;

export function update(place: ListPlace, change: (changes: ListChanges) => Partial<ListChanges>): void {
  listChanges.setState((all) => {
    const before = changesOf(all, place);
    return { [placeKey(place)]: { ...before, ...change(before) } };
  });
}

export const without = <V>(entries: ReadonlyMap<string, V>, key: string) => {
  const rest = new Map(entries);
  rest.delete(key);
  return rest;
};

export const itemAt = (place: ListPlace, itemId: string): ListItem | undefined =>
  readShared(LIST_ITEMS, place)?.find(({ id }) => id === itemId);

/** What stands in a cell: what the user has just written there, or what the engine is known to hold. */
export function valueAt(place: ListPlace, cell: CellPlace): unknown {
  const mine = changesOf(listChanges.getState(), place).cells.get(cellKey(cell));
  if (mine?.isShown) return mine.value;
  const item = itemAt(place, cell.itemId);
  return cell.columnId === null ? item?.completed : item?.fieldValues[cell.columnId];
}
