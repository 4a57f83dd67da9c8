import { useMemo } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { readStoredTexts, writeStoredJson } from "../session";

/** What can be pinned; an item goes by its slug, an app by its id. */
export type PinScope = "channel" | "agent" | "app";

export interface Pins {
  /** The newest pin first. */
  ids: readonly string[];
  any: boolean;
  has: (id: string) => boolean;
  toggle: (id: string) => void;
}

const keyOf = (scope: PinScope) => `qor.pins.${scope}`;

/** Tells everybody who shows pins that some have changed. */
const changes = createStore(() => ({ count: 0 }));

export function togglePin(scope: PinScope, id: string): void {
  const ids = readStoredTexts(keyOf(scope));
  writeStoredJson(keyOf(scope), ids.includes(id) ? ids.filter((pinned) => pinned !== id) : [id, ...ids]);
  changes.setState(({ count }) => ({ count: count + 1 }));
}

/** The pins of a scope, also when another part of the window changes them. */
export function usePins(scope: PinScope): Pins {
  const { count } = useStore(changes);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every change is read again
  return useMemo(() => {
    const ids = readStoredTexts(keyOf(scope));
    const pinned = new Set(ids);
    return { ids, any: ids.length > 0, has: (id) => pinned.has(id), toggle: (id) => togglePin(scope, id) };
  }, [scope, count]);
}

/** Pinned items first; within both groups the order stays. */
export function sortPinnedFirst<T>(items: readonly T[], keyOfItem: (item: T) => string, pinned: ReadonlySet<string>) {
  const isPinned = (item: T) => pinned.has(keyOfItem(item));
  return [...items.filter(isPinned), ...items.filter((item) => !isPinned(item))];
}
