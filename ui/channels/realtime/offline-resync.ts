import type { ChannelConnectionState } from "./channel-socket-state";

export interface OfflineResyncDetector {
  /** True when questions and approvals may have been missed, so that they are to be loaded again. */
  observe(state: ChannelConnectionState, resyncCounter: number): boolean;
}

export function createOfflineResyncDetector(thresholdMs = 60_000, now = Date.now): OfflineResyncDetector {
  let awaySince: number | null = null;
  let seenCounter: number | null = null;

  return {
    observe(state, resyncCounter) {
      const resynced = seenCounter !== null && seenCounter !== resyncCounter;
      seenCounter = resyncCounter;
      if (state !== "connected") {
        awaySince ??= now();
        return resynced;
      }
      const away = awaySince === null ? 0 : now() - awaySince;
      awaySince = null;
      return resynced || away >= thresholdMs;
    },
  };
}
