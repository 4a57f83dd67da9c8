import { type Loaded, useLoaded } from "@core";
import { useEffect, useMemo } from "react";
import { useStore } from "zustand";
import type { ListItem, ListPlace } from "../record";
import { changeCell, changesOf, LIST_ITEMS, listChanges, removeItem, watchList } from "./item-changes";
import { withPending } from "./pending-changes";

const NONE: readonly ListItem[] = [];

export interface ListItems {
  items: readonly ListItem[];
  loaded: Loaded<readonly ListItem[]>;
  setValue: (itemId: string, columnId: string, value: unknown) => void;
  setCompleted: (itemId: string, completed: boolean) => void;
  remove: (itemId: string) => void;
}

/** The items of a list, with what the user has just changed in them. */
export function useListItems({ channelSlug, listId }: ListPlace): ListItems {
  const place = useMemo(() => ({ channelSlug, listId }), [channelSlug, listId]);
  const loaded = useLoaded(place, LIST_ITEMS);
  const changes = useStore(listChanges, (all) => changesOf(all, place));
  const { cells, removed } = changes;
  const { value = NONE } = loaded;
  const items = useMemo(() => withPending(value, { cells, removed }), [value, cells, removed]);
  useEffect(() => watchList(place), [place]);
  const acts = useMemo(
    () => ({
      setValue: (itemId: string, columnId: string, value: unknown) =>
        void changeCell(place, { itemId, columnId }, value),
      setCompleted: (itemId: string, completed: boolean) =>
        void changeCell(place, { itemId, columnId: null }, completed),
      remove: (itemId: string) => void removeItem(place, itemId),
    }),
    [place],
  );
  return { items, loaded, ...acts };
}
