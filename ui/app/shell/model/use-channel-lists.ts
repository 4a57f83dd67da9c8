import { bridge } from "@core";
import { useCallback, useMemo, useRef, useState } from "react";
import type { Channel } from "../../../channels";
import { fetchChannels, fetchDirectMessages, type ListedChannel } from "./channel-lists";
import { type Loader, useRefreshOnFocus } from "./use-refresh-on-focus";

/** How a list stands that is asked for again by itself until it is there. */
export interface ListStatus {
  failed: boolean;
  /** Hastens the next try. */
  reload: () => void;
}

function useList<C extends Channel>(ask: () => Promise<C[]>) {
  /** Null until the first answer. */
  const [rows, setRows] = useState<C[] | null>(null);
  const [failed, setFailed] = useState(false);
  // Requests are numbered; the answers to those up to `settled` no longer count.
  const requests = useRef({ sent: 0, settled: 0 });
  const load = useCallback<Loader>(async () => {
    const request = ++requests.current.sent;
    const answer = await ask().catch(() => null);
    if (request <= requests.current.settled) return true;
    requests.current.settled = request;
    if (answer) setRows(answer);
    setFailed(answer === null);
    return answer !== null;
  }, [ask]);
  const reload = useCallback(() => {
    setFailed(false);
    void load();
  }, [load]);
  /** What is new comes first. The host, too, hears of it, and opens its socket. */
  const add = useCallback(
    (channel: C) => {
      setRows((before) => (before?.some(({ id }) => id === channel.id) ? before : [channel, ...(before ?? [])]));
      void bridge()
        ?.refreshChannels?.()
        .catch(() => undefined);
      const { sent, settled } = requests.current;
      if (sent === settled) return;
      // An answer that is on its way may not know of it yet.
      requests.current.settled = sent;
      void load();
    },
    [load],
  );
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
