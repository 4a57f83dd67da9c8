import { bridge, type SharedQuery, useLoaded } from "@core";
import { useCallback } from "react";
import { CHANNELS, type Channel, DIRECT_MESSAGES } from "../../../channels";
import { useListStatus } from "./use-list-status";
import { loaderOf, useRefreshOnFocus } from "./use-refresh-on-focus";

function useList<C extends Channel>(query: SharedQuery<"all", C[]>) {
  const loaded = useLoaded("all", query);
  const { failed, reload } = useListStatus(loaded);
  const { change } = loaded;
  /** What is new comes first. The host, too, hears of it, and opens its socket. */
  const add = useCallback(
    (channel: C) => {
      change((before) => (before.some(({ id }) => id === channel.id) ? before : [channel, ...before]));
      void bridge()
        ?.refreshChannels?.()
        .catch(() => undefined);
    },
    [change],
  );
  /** Null until the first answer. */
  const rows = loaded.value ?? null;
  return { rows, failed, reload, add };
}

const LOADERS = [loaderOf(CHANNELS), loaderOf(DIRECT_MESSAGES)];

/** The user's channels and direct messages. */
export function useChannelLists() {
  const channels = useList(CHANNELS);
  const dms = useList(DIRECT_MESSAGES);
  useRefreshOnFocus(LOADERS);
  return { channels, dms };
}

export type ChannelLists = ReturnType<typeof useChannelLists>;
