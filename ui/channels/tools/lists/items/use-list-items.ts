/*
 * Joins the loaded items of one list with the changes that are still pending there, and hands out
 * the actions that make such changes. The loaded value comes through `LIST_ITEMS`, the pending
 * cells and removals through the `listChanges` store, and `withPending` lays the second over the
 * first. Every action is bound to the same place, so a component passes only ids and values.
 */
import { type Loaded, useLoaded } from "@core";
import { useEffect, useMemo } from "react";
import { useStore } from "zustand";
import type { ListItem, ListPlace } from "../record";
import { changesOf, LIST_ITEMS, listChanges } from "./change-store";
import { changeCell, dropTyped, recoverChanges, removeItem, setCell, watchList } from "./item-changes";
import { keepValue, type WrittenValue } from "./kept-values";
import { withPending } from "./pending-changes";

/**
 * One shared array, so that the memo over the items does not see a new value on each render while
 * nothing is loaded.
 */
const NONE: readonly ListItem[] = [];

export interface ListItems {
  items: readonly ListItem[];
  loaded: Loaded<readonly ListItem[]>;
  setValue: (itemId: string, columnId: string, value: unknown) => void;
  setCompleted: (itemId: string, completed: boolean) => void;
  /** For a value that takes a while to write: it is kept until it is saved or given up. */
  typed: {
    keep: (itemId: string, columnId: string, written: WrittenValue) => void;
    save: (itemId: string, columnId: string, written: WrittenValue) => void;
    drop: (itemId: string, columnId: string) => void;
  };
  remove: (itemId: string) => void;
}

/** The items of a list, with what the user has just changed in them. */
export function useListItems({ channelSlug, listId }: ListPlace): ListItems {
  // Callers may pass a new object on each render. The effects and the actions below depend on this
  // one, which changes only with the slug or the id.
  const place = useMemo(() => ({ channelSlug, listId }), [channelSlug, listId]);
  const loaded = useLoaded(place, LIST_ITEMS);
  const changes = useStore(listChanges, (all) => changesOf(all, place));
  const { cells, removed } = changes;
  const { value = NONE } = loaded;
  const items = useMemo(() => withPending(value, { cells, removed }), [value, cells, removed]);
  useEffect(() => watchList(place), [place]);
  const isLoaded = loaded.value !== undefined;
  // Depends on whether there is a value, not on the value itself, so a reload does not start the
  // recovery again.
  useEffect(() => {
    if (isLoaded) recoverChanges(place);
  }, [place, isLoaded]);
  const acts = useMemo(
    () => ({
      setValue: (itemId: string, columnId: string, value: unknown) => setCell(place, { itemId, columnId }, value),
      setCompleted: (itemId: string, completed: boolean) => setCell(place, { itemId, columnId: null }, completed),
      typed: {
        // Only puts the text into local storage. No write starts, so `items` stays as it is.
        keep: (itemId: string, columnId: string, written: WrittenValue) =>
          keepValue(place, { itemId, columnId }, written),
        save: (itemId: string, columnId: string, written: WrittenValue) =>
          void changeCell(place, { itemId, columnId }, written),
        drop: (itemId: string, columnId: string) => dropTyped(place, { itemId, columnId }),
      },
      remove: (itemId: string) => void removeItem(place, itemId),
    }),
    [place],
  );
  return { items, loaded, ...acts };
}
