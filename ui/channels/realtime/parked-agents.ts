import type { StoreApi } from "zustand/vanilla";
import { parkKey, questionParkKey, setParkedApproval, syncParkedApprovals } from "../../agents";
import { type LiveFrameOf, parsePendingApprovalRef } from "./channel-frames";
import type { ChannelSocketState } from "./channel-socket-state";

const MAX_PENDING_APPROVALS = 200;

/** An agent that has asked stands still: that is no lost connection, however long it takes. */
export function parkWhileAsking(slug: string, store: StoreApi<ChannelSocketState>): void {
  store.subscribe(({ pendingAskUsers }, before) => {
    if (pendingAskUsers === before.pendingAskUsers) return;
    for (const { requestId, agentSlug, resolved } of pendingAskUsers.values())
      if (agentSlug) setParkedApproval(slug, questionParkKey(requestId), !resolved, agentSlug);
  });
}

/** The same for what needs leave: all of it when the connection begins, then one by one. */
export function parkAtStart(slug: string, { pendingApprovals }: LiveFrameOf<"connected">): void {
  const parked = pendingApprovals?.slice(0, MAX_PENDING_APPROVALS).flatMap((ref) => parsePendingApprovalRef(ref) ?? []);
  if (parked) syncParkedApprovals(slug, parked);
}

export function parkForApproval(slug: string, frame: LiveFrameOf<"approval_pending" | "approval_resolved">): void {
  const ref = parsePendingApprovalRef(frame);
  const isPending = frame.type === "approval_pending";
  if (ref) setParkedApproval(slug, parkKey(ref.approvalId), isPending, ref.agentSlug ?? undefined);
}
