import { useCallback, useMemo, useState } from "react";
import type { Channel } from "../../../channels";
import { bridge } from "../../session";
import { fetchChannels, fetchDirectMessages, type ListedChannel } from "./channel-lists";
import { type Loader, useRefreshOnFocus } from "./use-refresh-on-focus";

/** A list that is asked for again by itself until it is there. */
export interface RetriedList<C> {
  /** Null until the first answer. */
  rows: C[] | null;
  failed: boolean;
  reload: () => void;
}

function useList<C extends Channel>(ask: () => Promise<C[]>) {
  const [rows, setRows] = useState<C[] | null>(null);
  const [failed, setFailed] = useState(false);
  const load = useCallback<Loader>(async () => {
    try {
      setRows(await ask());
      setFailed(false);
      return true;
    } catch {
      setFailed(true);
      return false;
    }
  }, [ask]);
  const reload = useCallback(() => {
    setFailed(false);
    void load();
  }, [load]);
  /** What is new comes first. The host, too, hears of it, and opens its socket. */
  const add = useCallback((channel: C) => {
    setRows((before) => (before?.some(({ id }) => id === channel.id) ? before : [channel, ...(before ?? [])]));
    void bridge()
      ?.refreshChannels?.()
      .catch(() => undefined);
  }, []);
  return { rows, failed, reload, load, add };
}

/** The user's channels and direct messages. */
export function useChannelLists() {
  const channels = useList<ListedChannel>(fetchChannels);
  const dms = useList(fetchDirectMessages);
  useRefreshOnFocus(useMemo(() => [channels.load, dms.load], [channels.load, dms.load]));
  return { channels, dms };
}

export type ChannelLists = ReturnType<typeof useChannelLists>;
