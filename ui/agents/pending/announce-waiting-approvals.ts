import { bridge, getUserToken, onLineBack, onUserSignedIn } from "@core";
import { APPROVAL_GAP_MS, announceApproval } from "../approvals";
import { fetchPendingInteractions } from "./fetch-pending";
import { pendingApprovalRecord } from "./select-pending";

const FIRST_MS = 2000;
/** The engine's word goes over the line of a channel, and not everybody is in one. */
const EVERY_MS = 60_000;

/**
 * Tells the user what their agents need leave for, whatever is on screen: as soon as the engine says that an approval has
 * changed, and of all that came while nobody listened. Gives the way to stop.
 */
export function announceWaitingApprovals(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let looks = 0;
  const lookIn = (ms: number) => {
    clearTimeout(timer);
    timer = setTimeout(look, ms);
  };
  const look = async () => {
    looks += 1;
    const thisLook = looks;
    const pending = getUserToken() ? await fetchPendingInteractions({ isOwn: true }) : null;
    // What has changed since then may be decided by now.
    if (thisLook !== looks) return;
    const areTold = (pending?.approvals ?? []).map((approval) => announceApproval(pendingApprovalRecord(approval)));
    lookIn(areTold.includes(false) ? APPROVAL_GAP_MS : EVERY_MS);
  };
  const lookNow = () => void look();
  const stops = [
    bridge()?.onChannelEvent?.(({ type, entity_type: entity }) => {
      if (type === "work_object.invalidate" && entity === "approval") lookNow();
    }),
    onLineBack(lookNow),
    onUserSignedIn(lookNow),
  ];
  lookIn(FIRST_MS);
  return () => {
    looks += 1;
    clearTimeout(timer);
    for (const stop of stops) stop?.();
  };
}
