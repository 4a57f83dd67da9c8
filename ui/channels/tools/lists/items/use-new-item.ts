import { createUserStore, readStoredJson, recordOf, writeStoredJson } from "@core";
import { useCallback } from "react";
import { useStore } from "zustand";
import type { ListItem, ListPlace } from "../record";

export type NewItem = ListItem["fieldValues"];

const KEY = "qor:list-new-items";

/** The items that are being written, by list. */
const drafts = createUserStore((): Readonly<Record<string, NewItem>> => {
  const stored = Object.entries(recordOf(readStoredJson(KEY)));
  return Object.fromEntries(stored.map(([key, draft]) => [key, recordOf(draft)]));
});

function keepDraft(key: string, draft: NewItem | null): void {
  const { [key]: _, ...others } = drafts.getState();
  const all = draft ? { ...others, [key]: draft } : others;
  drafts.setState(all, true);
  writeStoredJson(KEY, all);
}

/** The new item of a list; null while none is written. It waits while its user looks at something else, or is away. */
export function useNewItem({ channelSlug, listId }: ListPlace) {
  const key = `${channelSlug}/${listId}`;
  const draft = useStore(drafts, (all) => all[key] ?? null);
  const setDraft = useCallback((next: NewItem | null) => keepDraft(key, next), [key]);
  /** What was typed while it was sent belongs to the next one. */
  const endDraft = useCallback(
    (sent: NewItem) => {
      if (drafts.getState()[key] === sent) keepDraft(key, null);
    },
    [key],
  );
  return { draft, setDraft, endDraft };
}
