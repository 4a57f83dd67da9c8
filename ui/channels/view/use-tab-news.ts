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
    const changed = (tab: NewsTab) => (_: unknown, own: boolean) => {
      const raise = (counts: Record<NewsTab, number>) => ({ ...counts, [tab]: counts[tab] + 1 });
      setChanges(raise);
      if (!own) setBadges(raise);
    };
    return {
      onTaskCreated: changed("tasks"),
      onTaskUpdated: changed("tasks"),
      onMemoryUpdated: changed("memory"),
      onListItemCreated: changed("lists"),
      onListItemUpdated: changed("lists"),
      onListCreated: changed("lists"),
    };
  }, []);

  const onTabOpened = useCallback((tab: string) => {
    if (NEWS_TABS.includes(tab)) setBadges((counts) => ({ ...counts, [tab]: 0 }));
  }, []);

  return { badges, changes, callbacks, onTabOpened };
}
