/*
 * Fetches the questions, permissions and approvals still open in a channel and passes them to the
 * caller's callbacks and the parked approvals. An effect marks a load as due when the detector
 * reports a gap, and the load then runs one fetch at a time per channel, with starts spaced apart.
 * The returned function records answered request ids, so that a later load does not park those
 * questions again.
 */
import { parseEngineTime } from "@core";
import { useCallback, useEffect, useMemo, useRef } from "react";
import {
  fetchPendingInteractions,
  mergePendingAsks,
  type PendingPermission,
  parkedApprovalsOfChannel,
  parkKey,
  questionParkKey,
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
  askPermissions: (requests: readonly PendingPermission[]) => void;
}

/** Loads what waits for an answer in the channel: when it is opened, and after its frames may have been missed. */
export function usePendingInteractionResync({
  channelId,
  channelSlug,
  connectionState,
  historyResync,
  setPendingAskUsers,
  askPermissions,
}: PendingInteractionResyncOptions): (requestId: string) => void {
  const answered = useRef(new Set<string>());
  const shown = useRef("");
  // A new channel id gets a fresh record that is due at once, and the infinite lastAt lets its
  // first load skip the spacing.
  const loads = useMemo(
    () => ({
      channelId,
      detector: createOfflineResyncDetector(),
      isDue: true,
      running: false,
      lastAt: Number.NEGATIVE_INFINITY,
    }),
    [channelId],
  );

  // Emptied on unmount or channel change, so a load that resumes after an await can tell its
  // channel is gone and drop the result.
  useEffect(() => {
    shown.current = channelId;
    return () => {
      shown.current = "";
    };
  }, [channelId]);

  useEffect(() => {
    if (loads.detector.observe(connectionState, historyResync)) loads.isDue = true;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const park = (key: string, agentSlug: string | undefined, askedAt: string | null) =>
      setParkedApproval(channelSlug, key, true, agentSlug, parseEngineTime(askedAt) ?? undefined);
    const load = async () => {
      if (!loads.isDue || !channelId || loads.running || shown.current !== channelId) return;
      // A question that came since the last load would have nobody see it, so what is due too soon is done later.
      const early = loads.lastAt + MIN_SPACING_MS - performance.now();
      // With lastAt at 10000 and the clock at 12000, early is 3000 and the timer tries again after
      // 3 seconds.
      if (early > 0) {
        timer = setTimeout(load, early);
        return;
      }
      // isDue is cleared before the fetch, so a gap observed while it runs sets it again and is
      // not lost.
      Object.assign(loads, { isDue: false, running: true, lastAt: performance.now() });
      const pending = await fetchPendingInteractions({ channelId });
      loads.running = false;
      // Serves a gap marked during the fetch; otherwise isDue is false and this returns at once.
      void load();
      if (!pending || shown.current !== channelId) return;
      for (const { requestId, agentSlug, createdAt, channelId: asked } of pending.asks)
        if (agentSlug && asked === channelId && !answered.current.has(requestId))
          park(questionParkKey(requestId), agentSlug, createdAt);
      setPendingAskUsers((asks) => mergePendingAsks(asks, pending.asks, channelId, answered.current));
      askPermissions(pending.permissions);
      const parked = parkedApprovalsOfChannel(pending.approvals, channelId);
      if (parked.length === 0) return;
      // Without its slug, the approval of one agent would have all others wait as well.
      const agents = await loadUserAgentsCached();
      // The channel can also change during this second await.
      if (shown.current !== channelId) return;
      for (const { id, agentId, createdAt } of parked) park(parkKey(id), agents.get(agentId)?.slug, createdAt);
    };
    void load();
    return () => clearTimeout(timer);
  }, [channelId, channelSlug, connectionState, historyResync, loads, setPendingAskUsers, askPermissions]);

  return useCallback((requestId: string) => {
    // At 501 ids the set is emptied before the new one goes in, which bounds its growth.
    if (answered.current.size > MAX_ANSWERED) answered.current.clear();
    answered.current.add(requestId);
  }, []);
}
