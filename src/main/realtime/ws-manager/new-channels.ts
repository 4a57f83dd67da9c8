import type { UnreadCounts } from "../../../shared/bridge";
import { isRecord, type UnknownRecord } from "../../../shared/is-record";
import { abortAfter, type Clock } from "../../clock";
import { netFetch } from "../../egress/egress";
import { readRecordOrNothing } from "../../egress/engine-requests";
import type { ChannelSync } from "./channel-sync";
import { effectOfFrame, type FrameReader } from "./frame-effect";
import type { FrameAudience } from "./frame-intake";
import type { PoolSession } from "./pool-session";
import type { SocketPool } from "./socket-pool";

const TIMEOUT_MS = 15_000;
const MOST_READ = 20;

/**
 * Channels that somebody has added the user to, and first direct messages: no socket tells of them. Theirs is opened,
 * unless a page was quicker, and the last word that was written before is announced as if it had come on it.
 */
export async function joinNewChannels(
  pool: SocketPool,
  sync: ChannelSync,
  { notify }: Pick<FrameAudience, "notify">,
  reader: FrameReader,
  unreads: UnreadCounts,
): Promise<void> {
  const { session, generation } = pool;
  if (!session.token) return;
  if (Object.keys(unreads).some((slug) => !pool.entries.has(slug)))
    await sync.refresh(session.token, session.base, session.getMainWindow, { force: true });
  for (const [slug, count] of Object.entries(unreads)) {
    const entry = pool.entries.get(slug);
    // Once something has come on the socket, the user has heard of the channel.
    if (!entry || !count || entry.unreadCount) continue;
    const effects = (await messageFrames(session, slug, pool.clock)).map((frame) =>
      effectOfFrame(frame, entry.isDm, reader),
    );
    if (pool.generation !== generation) return;
    const last = effects.slice(-count).findLast(({ notification }) => notification)?.notification;
    if (last) notify(slug, entry.channelName, last);
  }
}

/** The newest messages, oldest first, in the form in which sockets bring them. */
async function messageFrames({ base, token }: PoolSession, slug: string, clock: Clock): Promise<UnknownRecord[]> {
  const limit = abortAfter(clock, TIMEOUT_MS);
  try {
    const path = `/api/channels/${encodeURIComponent(slug)}/messages?limit=${MOST_READ}`;
    const response = await netFetch(base + path, {
      headers: { Authorization: `Bearer ${token}` },
      signal: limit.signal,
    });
    const { messages } = await readRecordOrNothing(response);
    return (Array.isArray(messages) ? messages.filter(isRecord) : []).map((row) => ({
      type: "message",
      id: row.id,
      parentId: row.parent_id,
      authorId: row.author_id,
      authorName: row.author_name,
      authorType: row.author_type,
      content: row.content,
    }));
  } catch {
    // The count on the tray tells of them all the same.
    return [];
  } finally {
    limit.done();
  }
}
