import { useCallback, useEffect, useMemo, useRef } from "react";
import {
  fetchPendingInteractions,
  mergePendingAsks,
  parkedApprovalsOfChannel,
  parkKey,
  setParkedApproval,
} from "../../agents";
import { loadUserAgentsCached } from "../members/user-agents";
import type { ChannelConnectionState, PendingAskUser } from "./channel-socket-state";
import { createOfflineResyncDetector } from "./offline-resync";

const MIN_SPACING_MS = 5_000;
const MAX_ANSWERED = 500;

type Asks = ReadonlyMap<string, PendingAskUser>;

export interface PendingInteractionResyncOptions {
  /** Empty while there is nothing to load. */
  channelId: string;
  channelSlug: string;
  connectionState: ChannelConnectionState;
  historyResync: number;
  setPendingAskUsers: (update: (asks: Asks) => Asks) => void;
}

/** Loads what waits for an answer in the channel: when it is opened, and after its frames may have been missed. */
export function usePendingInteractionResync({
  channelId,
  channelSlug,
  connectionState,
  historyResync,
  setPendingAskUsers,
}: PendingInteractionResyncOptions): (requestId: string) => void {
  const answered = useRef(new Set<string>());
  const shown = useRef("");
  const loads = useMemo(
    () => ({ channelId, detector: createOfflineResyncDetector(), running: false, lastAt: Number.NEGATIVE_INFINITY }),
    [channelId],
  );

  useEffect(() => {
    shown.current = channelId;
    return () => {
      shown.current = "";
    };
  }, [channelId]);

  useEffect(() => {
    const isDue = loads.detector.observe(connectionState, historyResync);
    const isFirst = loads.lastAt === Number.NEGATIVE_INFINITY;
    if (!(isDue || isFirst) || !channelId || loads.running || Date.now() - loads.lastAt < MIN_SPACING_MS) return;
    loads.running = true;
    loads.lastAt = Date.now();
    const load = async () => {
      const pending = await fetchPendingInteractions({ channelId });
      loads.running = false;
      if (!pending || shown.current !== channelId) return;
      setPendingAskUsers((asks) => mergePendingAsks(asks, pending.asks, channelId, answered.current));
      const parked = parkedApprovalsOfChannel(pending.approvals, channelId);
      if (parked.length === 0) return;
      // Without its slug, the approval of one agent would have all others wait as well.
      const agents = await loadUserAgentsCached();
      if (shown.current !== channelId) return;
      for (const { id, agentId } of parked)
        setParkedApproval(channelSlug, parkKey(id), true, agents.get(agentId)?.slug);
    };
    void load();
  }, [channelId, channelSlug, connectionState, historyResync, loads, setPendingAskUsers]);

  return useCallback((requestId: string) => {
    if (answered.current.size > MAX_ANSWERED) answered.current.clear();
    answered.current.add(requestId);
  }, []);
}
