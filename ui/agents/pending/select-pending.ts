/*
 * Picks out of the pending entries those that a channel or a conversation still has to show, and
 * turns them into the shapes its cards take. For a channel, mergePendingAsks adds to a map of
 * known questions. For a conversation, approvals and questions both go through notShown, which
 * filters, removes duplicates and sorts. Nothing here changes its input.
 */
import { parseEngineTime } from "@core";
import { type ApprovalRecord, parseApprovalRecord } from "../approvals";
import { type AskUserPayload, fallbackAskPayload } from "../ask-user";
import type { PendingApproval, PendingAsk, PendingConversationAsk } from "./pending-interactions";

/** An open question as a channel holds it. */
export interface ChannelAsk {
  requestId: string;
  agentSlug: string;
  payload: AskUserPayload;
}

type Shown = (id: string) => boolean;

export const askPayloadOf = ({ payload, title }: Pick<PendingAsk, "payload" | "title">): AskUserPayload =>
  payload ?? fallbackAskPayload(title);

/** Adds the channel's questions that it does not know yet; the same map when there are none. */
export function mergePendingAsks(
  known: ReadonlyMap<string, ChannelAsk>,
  asks: readonly PendingAsk[],
  channelId: string,
  skipped: ReadonlySet<string>,
): ReadonlyMap<string, ChannelAsk> {
  // skipped keeps a question away that the engine still lists though the channel is not to show
  // it.
  const missing = asks.filter(
    (ask) => ask.channelId === channelId && !known.has(ask.requestId) && !skipped.has(ask.requestId),
  );
  // The same map tells a caller by identity that nothing has changed.
  if (missing.length === 0) return known;
  const merged = new Map(known);
  for (const ask of missing) {
    const { requestId, agentSlug } = ask;
    merged.set(requestId, { requestId, agentSlug: agentSlug ?? "", payload: askPayloadOf(ask) });
  }
  return merged;
}

export const parkedApprovalsOfChannel = (approvals: readonly PendingApproval[], channelId: string): PendingApproval[] =>
  approvals.filter((approval) => approval.parked && approval.channelId === channelId);

/**
 * Times are compared as text, so their order holds for times written in one sortable format. An
 * entry without a time counts as the oldest.
 */
const byCreation = (one: { createdAt: string | null }, other: { createdAt: string | null }): number => {
  const [first, second] = [one.createdAt ?? "", other.createdAt ?? ""];
  return first < second ? -1 : first > second ? 1 : 0;
};

/** The conversation's entries that its thread does not show, each once, the oldest first. */
function notShown<T extends { conversationId: string | null; createdAt: string | null }>(
  entries: readonly T[],
  conversationId: string,
  idOf: (entry: T) => string,
  isShown: Shown,
): T[] {
  const ofConversation = entries.filter((entry) => entry.conversationId === conversationId && !isShown(idOf(entry)));
  // Of entries with the same id the first one wins: the list is reversed, and a Map keeps the
  // value set last. From A1, B, A2 it gets A2, B, A1, and A1 remains.
  return [...new Map(ofConversation.toReversed().map((entry) => [idOf(entry), entry])).values()].toSorted(byCreation);
}

export const conversationApprovals = (
  approvals: readonly PendingApproval[],
  conversationId: string,
  isShown: Shown,
): PendingApproval[] => notShown(approvals, conversationId, ({ id }) => id, isShown);

/**
 * A question without a readable end never expires, and one that ends exactly now is already over.
 */
export const conversationAsks = (
  asks: readonly PendingConversationAsk[],
  conversationId: string,
  isShown: Shown,
  now = Date.now(),
): PendingConversationAsk[] =>
  notShown(asks, conversationId, ({ requestId }) => requestId, isShown).filter(
    ({ expiresAt }) => (parseEngineTime(expiresAt) ?? Number.POSITIVE_INFINITY) > now,
  );

/**
 * Goes through the parser for the engine's own records, hence the snake_case names. isOutline
 * comes after the spread so that it holds whatever the parser gives.
 */
export const pendingApprovalRecord = (approval: PendingApproval): ApprovalRecord => ({
  ...parseApprovalRecord({
    id: approval.id,
    status: "pending",
    visibility: "inline",
    tool_name: approval.toolName,
    message: approval.message,
    agent_id: approval.agentId,
    trace_id: approval.traceId,
    conversation_id: approval.conversationId,
    created_at: approval.createdAt,
    expires_at: approval.expiresAt,
  }),
  isOutline: true,
});
