import { perUser } from "@core";
import { announceApproval } from "../approvals";
import { fetchPendingInteractions } from "./fetch-pending";
import { conversationApprovals, pendingApprovalRecord } from "./select-pending";

const LOOKS_EVERY_MS = 10_000;
const LOOKS_FOR_MS = 5 * 60_000;

/** The conversations that are watched, and until when. */
const watched = perUser(new Map<string, number>());

/**
 * Tells the user what their agent needs leave for though no stream brings it any more, wherever they are by then. Without
 * `isShown`, they know of all that waits already.
 */
export function announceComingApprovals(conversationId: string, isShown?: (id: string) => boolean): void {
  const isWatched = watched.has(conversationId);
  watched.set(conversationId, Date.now() + LOOKS_FOR_MS);
  if (isWatched) return;
  let known = isShown;
  const look = async () => {
    const pending = await fetchPendingInteractions({ conversationId });
    if (!pending || !watched.has(conversationId)) return;
    const first = new Set(pending.approvals.map(({ id }) => id));
    known ??= (id) => first.has(id);
    for (const approval of conversationApprovals(pending.approvals, conversationId, known))
      announceApproval(pendingApprovalRecord(approval));
  };
  const timer = setInterval(() => {
    if (Date.now() < (watched.get(conversationId) ?? 0)) return void look();
    clearInterval(timer);
    watched.delete(conversationId);
  }, LOOKS_EVERY_MS);
  void look();
}
