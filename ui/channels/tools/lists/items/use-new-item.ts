import { createUserStore } from "@core";
import { useCallback } from "react";
import { useStore } from "zustand";
import type { ListItem, ListPlace } from "../record";

export type NewItem = ListItem["fieldValues"];

/** The items that are being written, by list. */
const drafts = createUserStore((): Readonly<Record<string, NewItem | null>> => ({}));

/** The new item of a list; null while none is written. It waits while its user looks at something else. */
export function useNewItem({ channelSlug, listId }: ListPlace) {
  const key = `${channelSlug}/${listId}`;
  const draft = useStore(drafts, (all) => all[key] ?? null);
  const setDraft = useCallback((next: NewItem | null) => drafts.setState({ [key]: next }), [key]);
  /** What was typed while it was sent belongs to the next one. */
  const endDraft = useCallback(
    (sent: NewItem) => drafts.setState((all) => (all[key] === sent ? { [key]: null } : {})),
    [key],
  );
  return { draft, setDraft, endDraft };
}
