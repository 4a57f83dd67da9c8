import { bridge, recordOf, type SharedQuery, textOf, useLoaded } from "@core";
import { useCallback, useEffect } from "react";
import { CHANNELS, type Channel, DIRECT_MESSAGES, type DirectMessage } from "../../../channels";
import { useListStatus } from "./use-list-status";
import { loaderOf, useRefreshOnFocus } from "./use-refresh-on-focus";

/** `place` is where the engine will list what is new, so that it doesn't move there later. */
function useList<C extends Channel>(query: SharedQuery<"all", C[]>, place: "first" | "last") {
  const loaded = useLoaded("all", query);
  const { failed, reload } = useListStatus(loaded);
  const { change } = loaded;
  /** The host, too, hears of it, and opens its socket. */
  const add = useCallback(
    (channel: C) => {
      change((before) => {
        if (before.some(({ id }) => id === channel.id)) return before;
        return place === "first" ? [channel, ...before] : [...before, channel];
      });
      void bridge()
        ?.refreshChannels?.()
        .catch(() => undefined);
    },
    [change, place],
  );
  /** Null until the first answer. */
  const rows = loaded.value ?? null;
  return { rows, failed, reload, add, change };
}

const LOADERS = [loaderOf(CHANNELS), loaderOf(DIRECT_MESSAGES)];

/** The user's channels and direct messages. */
export function useChannelLists() {
  const channels = useList(CHANNELS, "last");
  const dms = useList(DIRECT_MESSAGES, "first");
  useRefreshOnFocus(LOADERS);
  const { change } = dms;
  useEffect(
    () =>
      bridge()?.onChannelEvent?.((event) => {
        const { type, slug, parentId, createdAt } = recordOf(event);
        const time = textOf(createdAt);
        if (type !== "message" || parentId || !time) return;
        const isNews = (dm: DirectMessage) => dm.slug === slug && (dm.last_message_at ?? "") < time;
        change((all) =>
          all.some(isNews) ? all.map((dm) => (isNews(dm) ? { ...dm, last_message_at: time } : dm)) : all,
        );
      }),
    [change],
  );
  return { channels, dms };
}

export type ChannelLists = ReturnType<typeof useChannelLists>;
