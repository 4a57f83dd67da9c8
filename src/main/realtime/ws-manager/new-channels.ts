import type { UnreadCounts } from "../../../shared/bridge";
import { isRecord, type UnknownRecord } from "../../../shared/is-record";
import type { Clock } from "../../clock";
import { readRecordOrNothing } from "../../egress/engine-requests";
import { askEngine } from "./ask-engine";
import type { ChannelSync } from "./channel-sync";
import { effectOfFrame, type FrameReader } from "./frame-effect";
import type { FrameAudience } from "./frame-intake";
import type { PoolSession } from "./pool-session";
import type { SocketPool } from "./socket-pool";

const MOST_READ = 50;

/**
 * Channels that somebody has added the user to, and first direct messages: no socket tells of them. Theirs is opened,
 * unless a page was quicker, and of what was written before, the last mention or else the last word is announced as if it had
 * come on it.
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
    const frames = await messageFrames(session, slug, pool.clock);
    if (pool.generation !== generation) return;
    const unread = frames.flatMap((frame) => effectOfFrame(frame, entry.isDm, reader).notification ?? []).slice(-count);
    const me = reader.userId() ?? "";
    const told = unread.findLast(({ mentions }) => mentions?.includes(me)) ?? unread.at(-1);
    if (told) notify(slug, entry.channelName, told);
  }
}

/** The newest messages, replies too, oldest first, in the form in which sockets bring them. */
async function messageFrames(session: PoolSession, slug: string, clock: Clock): Promise<UnknownRecord[]> {
  try {
    // The list of messages leaves out replies, and doesn't say who is mentioned.
    const path = `/api/channels/${encodeURIComponent(slug)}/activity?types=message_sent,agent_responded&limit=${MOST_READ}`;
    const { activities } = await askEngine(session, clock, path, readRecordOrNothing);
    const rows = Array.isArray(activities) ? activities.filter(isRecord) : [];
    return rows.reverse().map((row) => ({
      type: "message",
      id: row.subject_id,
      parentId: row.parent_id,
      authorId: row.actor_id,
      authorName: row.actor_name,
      authorType: row.actor_type,
      // Of a message that is only a file nothing is left there, and a blank one is announced as a file.
      content: row.summary || " ",
      mentions: row.mentioned_user_ids,
    }));
  } catch {
    // The count on the tray tells of them all the same.
    return [];
  }
}
