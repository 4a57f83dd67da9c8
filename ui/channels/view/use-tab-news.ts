import { useCallback, useMemo, useState } from "react";
import type { ChannelCallbacks } from "../realtime";

type NewsTab = "tasks" | "memory" | "lists";
const NEWS_TABS: readonly string[] = ["tasks", "memory", "lists"] satisfies NewsTab[];

const NONE: Record<NewsTab, number> = { tasks: 0, memory: 0, lists: 0 };

/** What others have changed in the channel's tabs since each was opened, as numbers beside their names. */
export function useTabNews() {
  const [badges, setBadges] = useState(NONE);
  /** Rise with each change, the user's own included: an open tab then loads its data again in place. */
  const [changes, setChanges] = useState(NONE);

  const callbacks = useMemo((): ChannelCallbacks => {
    const raise = (tab: NewsTab) => (counts: Record<NewsTab, number>) => ({ ...counts, [tab]: counts[tab] + 1 });
    const changed = (tab: NewsTab) => (_: unknown, own: boolean) => {
      setChanges(raise(tab));
      if (!own) setBadges(raise(tab));
    };
    // What is gone or called otherwise is nothing to look at, but an open tab must not go on showing it.
    const renewLists = () => setChanges(raise("lists"));
    return {
      onTaskCreated: changed("tasks"),
      onTaskUpdated: changed("tasks"),
      onMemoryUpdated: changed("memory"),
      onListItemCreated: changed("lists"),
      onListItemUpdated: changed("lists"),
      onListCreated: changed("lists"),
      onListItemDeleted: renewLists,
      onListUpdated: renewLists,
      onListDeleted: renewLists,
    };
  }, []);

  const onTabOpened = useCallback((tab: string) => {
    if (NEWS_TABS.includes(tab)) setBadges((counts) => ({ ...counts, [tab]: 0 }));
  }, []);

  /** For when nobody knows what was missed. */
  const renewAll = useCallback(
    () => setChanges(({ tasks, memory, lists }) => ({ tasks: tasks + 1, memory: memory + 1, lists: lists + 1 })),
    [],
  );

  return { badges, changes, callbacks, onTabOpened, renewAll };
}
