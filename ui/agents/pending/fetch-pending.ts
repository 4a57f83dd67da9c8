import { fetchShared, fetchWithTimeout, sharedQuery, userHeaders } from "@core";
import type { Fetcher } from "../fetcher";
import { type PendingInteractions, parsePendingInteractions } from "./pending-interactions";

export interface PendingPlace {
  channelId?: string | null;
  conversationId?: string | null;
  /** The approvals that the user's own wishes led to, wherever that was. */
  isOwn?: boolean;
}

/** What still waits for a person in a channel or a conversation; null when that cannot be told. */
export async function fetchPendingInteractions(
  { channelId, conversationId, isOwn }: PendingPlace,
  send: Fetcher = fetchWithTimeout,
): Promise<PendingInteractions | null> {
  const query = new URLSearchParams();
  if (channelId) query.set("channel_id", channelId);
  if (conversationId) query.set("conversation_id", conversationId);
  if (isOwn) query.set("own", "1");
  if (query.size === 0) return null;
  try {
    const response = await send(`/api/user/pending?${query}`, { headers: userHeaders() });
    return response.ok ? parsePendingInteractions(await response.json()) : null;
  } catch {
    // Nobody asked for this read: what waits is announced again with the next connection.
    return null;
  }
}

const PENDING = sharedQuery(
  "pending after a message",
  ({ conversationId }: { conversationId: string; messageId: string }) => fetchPendingInteractions({ conversationId }),
  { freshMs: 5000 },
);

/** One read for all who ask about the same message within a few seconds. */
export const readPendingForConversation = (
  conversationId: string,
  messageId: string,
): Promise<PendingInteractions | null> => fetchShared(PENDING, { conversationId, messageId }).catch(() => null);
