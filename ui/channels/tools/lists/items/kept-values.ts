import { listOf, localStore, readStoredJson, recordOf } from "@core";
import type { ListPlace } from "../record";
import { type CellPlace, cellKey } from "./pending-changes";

export interface WrittenValue {
  value: unknown;
  /** What stood there when the user began to write. */
  before: unknown;
}

const keyOf = ({ channelSlug, listId }: ListPlace) => `qor:list-unsaved:${channelSlug}:${listId}`;

/** What the user has written into cells and the engine may not have, from the first key on. It outlasts a crash. */
export const keptValues = (place: ListPlace): (CellPlace & WrittenValue)[] =>
  listOf(readStoredJson(keyOf(place))).flatMap((entry) => {
    const { itemId, columnId, value, before } = recordOf(entry);
    const isCell = typeof itemId === "string" && (columnId === null || typeof columnId === "string");
    return isCell ? [{ itemId, columnId, value, before }] : [];
  });

const othersThan = (place: ListPlace, key: string) => keptValues(place).filter((kept) => cellKey(kept) !== key);

export function keepValue(place: ListPlace, cell: CellPlace, written: WrittenValue): void {
  localStore.set(keyOf(place), JSON.stringify([...othersThan(place, cellKey(cell)), { ...cell, ...written }]));
}

export function forgetValue(place: ListPlace, key: string): void {
  const kept = othersThan(place, key);
  localStore.set(keyOf(place), kept.length > 0 ? JSON.stringify(kept) : null);
}
