import { bridge } from "@core";
import { useEffect, useRef } from "react";
import type { ChannelLists } from "./use-channel-lists";

/**
 * Something unread in a place that no list has: somebody has begun a conversation with the user, or let them into a
 * channel. The lists are loaded again, and the host opens the new place's socket.
 */
export function useUnlistedPlaces(unreads: Readonly<Record<string, number>>, { channels, dms }: ChannelLists): void {
  /** The engine may count places that it does not list, such as archived ones. */
  const asked = useRef(new Set<string>());
  const reload = useRef<() => void>(() => undefined);
  reload.current = () => {
    channels.reload();
    dms.reload();
    void bridge()
      ?.refreshChannels?.()
      .catch(() => undefined);
  };

  useEffect(() => {
    if (!channels.rows || !dms.rows) return;
    const listed = new Set([...channels.rows, ...dms.rows].map(({ slug }) => slug));
    const unlisted = Object.keys(unreads).filter((slug) => !listed.has(slug) && !asked.current.has(slug));
    for (const slug of unlisted) asked.current.add(slug);
    if (unlisted.length) reload.current();
  }, [unreads, channels.rows, dms.rows]);
}
