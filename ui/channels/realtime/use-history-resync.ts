/*
 * Compares the connection state and resync count with those the previous effect run saw, and
 * refetches on a return to "connected" without cursor replay, or when the count changed.
 */
import { useLatest } from "@core";
import { useEffect, useRef } from "react";
import type { ChannelConnectionState } from "./channel-socket-state";

/** Loads the history again when frames were missed that no replay brings back. */
export function useHistoryResync(
  connectionState: ChannelConnectionState,
  cursorReplay: boolean,
  historyResync: number,
  refetch: () => void,
): void {
  // Starts with the first render's values, so mounting alone loads nothing.
  const seen = useRef({ connectionState, historyResync });
  const latest = useLatest(refetch);
  useEffect(() => {
    const before = seen.current;
    seen.current = { connectionState, historyResync };
    const isBack =
      connectionState === "connected" && ["reconnecting", "offline"].includes(before.connectionState) && !cursorReplay;
    if (isBack || before.historyResync !== historyResync) latest.current();
  }, [connectionState, cursorReplay, historyResync]);
}
