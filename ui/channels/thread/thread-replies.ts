import { countText } from "@core";
import type { ChannelSocketState } from "../realtime";
import { type ChannelMessage, settleWaiting } from "../record";

/** What live frames said about messages, whether or not the live list holds them. */
export type MessageNews = Pick<ChannelSocketState, "reactionsByMessage" | "editsByMessage" | "deletedIds">;

export interface ThreadSources extends MessageNews {
  rootId: string;
  /** What was loaded. */
  fetched: ChannelMessage[];
  /** All live messages of the channel. */
  live: ChannelMessage[];
  /** Replies that have been in the live list; one that has left it does not come back from the page. */
  seenLive: ReadonlySet<string>;
}

export const liveReplies = (live: ChannelMessage[], rootId: string): ChannelMessage[] =>
  live.filter((message) => message.parentId === rootId);

/** The text that was changed last: whoever listens may have missed a change, and a page may be older than what was heard. */
function lastText(page: Partial<ChannelMessage> = {}, heard: Partial<ChannelMessage> = {}): Partial<ChannelMessage> {
  const { content, editedAt } = (page.editedAt ?? "") > (heard.editedAt ?? "") ? page : heard;
  return editedAt ? { content, editedAt } : {};
}

const byTime = (a: ChannelMessage, b: ChannelMessage) =>
  a.createdAt < b.createdAt ? -1 : Number(a.createdAt > b.createdAt);

/** A thread's replies: the live ones laid over those of the page, in order of time. */
export function mergeThreadReplies(sources: ThreadSources): ChannelMessage[] {
  const { fetched, deletedIds, editsByMessage, reactionsByMessage, seenLive } = sources;
  const fetchedIds = new Set(fetched.map((reply) => reply.id));
  // An own reply whose frame was missed is in the page under its stored id.
  const live = liveReplies(sources.live, sources.rootId).filter(({ serverId }) => !fetchedIds.has(serverId ?? ""));
  const liveIds = new Set(live.map((reply) => reply.id));
  const replies = new Map<string, ChannelMessage>();
  for (const reply of fetched) {
    const isGone = deletedIds.has(reply.id) || (seenLive.has(reply.id) && !liveIds.has(reply.id));
    if (!isGone) replies.set(reply.id, { ...reply, ...lastText(reply, editsByMessage.get(reply.id)) });
  }
  for (const reply of live) {
    const known = replies.get(reply.id);
    replies.set(reply.id, { ...known, ...reply, ...lastText(known, reply) });
  }
  const shown = Array.from(replies.values(), (reply) => {
    const reactions = reactionsByMessage.get(reply.id);
    return reactions ? { ...reply, reactions } : reply;
  });
  return settleWaiting(shown.sort(byTime));
}

/** The newest replies as far as they are loaded, without one missing between them, oldest first. */
export interface LoadedReplies {
  replies: ChannelMessage[];
  reachesStart: boolean;
}

export const REPLIES_PAGE = 100;

/** What is loaded once the newest page has come again; what it doesn't join is given up, or a hole would pass for the whole. */
export function withNewestReplies({ replies, reachesStart }: LoadedReplies, page: ChannelMessage[]): LoadedReplies {
  if (page.length < REPLIES_PAGE) return { replies: page, reachesStart: true };
  const ids = new Set(page.map(({ id }) => id));
  const joint = replies.findIndex(({ id }) => ids.has(id));
  return joint < 0
    ? { replies: page, reachesStart: false }
    : { replies: [...replies.slice(0, joint), ...page], reachesStart };
}

/** Adds the page around a reply. Half of it stands before that one; fewer are the first ones there are. */
export function withEarlierReplies(known: LoadedReplies, page: ChannelMessage[], around: string): LoadedReplies {
  const ids = new Set(known.replies.map(({ id }) => id));
  const earlier = page.filter(({ id }) => !ids.has(id));
  const at = page.findIndex(({ id }) => id === around);
  // It was asked for twice.
  if (at > 0 && earlier.length === 0) return known;
  return { replies: [...earlier, ...known.replies], reachesStart: at < REPLIES_PAGE / 2 };
}

export const replyCountText = (count: number): string => countText(count, "reply", "replies");
