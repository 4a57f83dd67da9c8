import { useCallback, useMemo, useState } from "react";
import type { ChannelCallbacks } from "../realtime";

const NONE = { tasks: 0, memory: 0, lists: 0, canvas: 0, conversations: 0, connectors: 0, config: 0 };
type Counts = typeof NONE;
type NewsTab = keyof Counts;

const hasNews = (tab: string): tab is NewsTab => tab in NONE;
const raise = (tab: NewsTab) => (counts: Counts) => ({ ...counts, [tab]: counts[tab] + 1 });

/** What others have changed in the channel's tabs since each was opened, as numbers beside their names. */
export function useTabNews() {
  const [badges, setBadges] = useState(NONE);
  /** Rise with each change, the user's own included: an open tab then loads its data again in place. */
  const [changes, setChanges] = useState(NONE);

  const callbacks = useMemo((): ChannelCallbacks => {
    const renew = (tab: NewsTab) => () => setChanges(raise(tab));
    const changed = (tab: NewsTab) => (_: unknown, own: boolean) => {
      setChanges(raise(tab));
      if (!own) setBadges(raise(tab));
    };
    // What is gone or called otherwise is nothing to look at, but an open tab must not go on showing it.
    const renewLists = renew("lists");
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
      onConfigUpdated: renew("config"),
      onToolChanged: (tool) => hasNews(tool) && setChanges(raise(tool)),
    };
  }, []);

  const onTabOpened = useCallback((tab: string) => {
    if (hasNews(tab)) setBadges((counts) => ({ ...counts, [tab]: 0 }));
  }, []);

  /** For when nobody knows what was missed. */
  const renewAll = useCallback(() => {
    for (const tab of Object.keys(NONE)) if (hasNews(tab)) setChanges(raise(tab));
  }, []);

  return { badges, changes, callbacks, onTabOpened, renewAll };
}
