import { bridge, getUserToken, onLineBack, onUserAuthCleared, onUserSignedIn } from "@core";
import { APPROVAL_GAP_MS, announceApproval, noteAnnounced } from "../approvals";
import { fetchPendingInteractions } from "./fetch-pending";
import type { PendingApproval } from "./pending-interactions";
import { pendingApprovalRecord } from "./select-pending";

const FIRST_MS = 2000;
/** An administrator hears of everybody's, and many may change at once. */
const SOON_MS = 50;
/** The engine's word goes over the line of a channel, and not everybody is in one. */
const EVERY_MS = 60_000;

/**
 * Tells the user what their agents need leave for, whatever is on screen: as soon as the engine says that an approval has
 * changed, and of all that came while nobody listened. A channel that is in their sight tells by itself. Gives the way to stop.
 */
export function announceWaitingApprovals(isInSight: (channelSlug: string) => boolean): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let looks = 0;
  const announce = (approval: PendingApproval): boolean => {
    if (approval.channelSlug && isInSight(approval.channelSlug)) noteAnnounced(approval.id);
    return announceApproval(pendingApprovalRecord(approval));
  };
  const lookIn = (ms: number) => {
    clearTimeout(timer);
    timer = setTimeout(look, ms);
  };
  const look = async () => {
    const thisLook = looks;
    const pending = getUserToken() ? await fetchPendingInteractions({ isOwn: true }) : null;
    // What has changed since then may be decided by now, or its user gone.
    if (thisLook !== looks) return;
    const areTold = (pending?.approvals ?? []).map(announce);
    lookIn(areTold.includes(false) ? APPROVAL_GAP_MS : EVERY_MS);
  };
  const lookSoon = () => {
    looks += 1;
    lookIn(SOON_MS);
  };
  const stops = [
    bridge()?.onChannelEvent?.(({ type, entity_type: entity }) => {
      if (type === "work_object.invalidate" && entity === "approval") lookSoon();
    }),
    onLineBack(lookSoon),
    onUserSignedIn(lookSoon),
    onUserAuthCleared(lookSoon),
  ];
  lookIn(FIRST_MS);
  return () => {
    looks += 1;
    clearTimeout(timer);
    for (const stop of stops) stop?.();
  };
}
