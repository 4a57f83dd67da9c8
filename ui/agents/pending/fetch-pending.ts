import { fetchWithTimeout, onUserAuthCleared, userHeaders } from "@core";
import type { Fetcher } from "../fetcher";
import { type PendingInteractions, parsePendingInteractions } from "./pending-interactions";

export interface PendingPlace {
  channelId?: string | null;
  conversationId?: string | null;
}

/** What still waits for a person in a channel or a conversation; null when that cannot be told. */
export async function fetchPendingInteractions(
  { channelId, conversationId }: PendingPlace,
  send: Fetcher = fetchWithTimeout,
): Promise<PendingInteractions | null> {
  const query = new URLSearchParams();
  if (channelId) query.set("channel_id", channelId);
  if (conversationId) query.set("conversation_id", conversationId);
  if (query.size === 0) return null;
  try {
    const response = await send(`/api/user/pending?${query}`, { headers: userHeaders() });
    return response.ok ? parsePendingInteractions(await response.json()) : null;
  } catch {
    // Nobody asked for this read: what waits is announced again with the next connection.
    return null;
  }
}

const SHARED_FOR_MS = 5000;
const MAX_SHARED = 50;
const reads = new Map<string, { startedAt: number; answer: Promise<PendingInteractions | null> }>();
onUserAuthCleared(() => reads.clear());

/** One read for all who ask about the same message within a few seconds. */
export function readPendingForConversation(
  conversationId: string,
  messageId: string,
): Promise<PendingInteractions | null> {
  const key = `${conversationId}:${messageId}`;
  const now = Date.now();
  const running = reads.get(key);
  if (running && now - running.startedAt < SHARED_FOR_MS) return running.answer;
  const answer = fetchPendingInteractions({ conversationId });
  reads.set(key, { startedAt: now, answer });
  if (reads.size > MAX_SHARED) {
    for (const [old, { startedAt }] of reads) {
      if (now - startedAt > SHARED_FOR_MS) reads.delete(old);
    }
  }
  return answer;
}
