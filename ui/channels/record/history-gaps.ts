import { type ChannelMessage, isStoredId } from "./message";
import { isBroadcastReply } from "./top-level";

/** Messages of a channel's main list that follow each other without one missing, oldest first. */
export interface HistoryStretch {
  messages: ChannelMessage[];
  reachesStart: boolean;
  reachesEnd: boolean;
}

/**
 * Where a list lacks messages that the engine has: right before the first message of each of these times. A long history
 * is loaded in stretches, which grow together as they are read.
 */
export type HistoryGaps = readonly string[];

/** Stands in the channel's main list, also for the engine. */
export const isListed = (message: ChannelMessage) =>
  isStoredId(message.id) && (!message.parentId || isBroadcastReply(message));

/** What is missing once the stretch is laid over the messages that were there. */
export function gapsWithStretch(
  gaps: HistoryGaps,
  before: readonly ChannelMessage[],
  { messages, reachesStart, reachesEnd }: HistoryStretch,
): HistoryGaps {
  const first = messages[0];
  const last = messages.at(-1);
  if (!first || !last) return reachesStart && reachesEnd ? [] : gaps;
  const known = before.filter(isListed);
  const isKnown = ({ id }: ChannelMessage) => known.some((message) => message.id === id);
  const left = gaps.filter((time) => time < first.createdAt || time > last.createdAt);
  const isJoined = isKnown(first) && !gaps.includes(first.createdAt);
  if (!reachesStart && !isJoined) left.push(first.createdAt);
  const next = known.find(({ createdAt }) => createdAt > last.createdAt);
  if (next && !reachesEnd && !isKnown(last) && !left.includes(next.createdAt)) left.push(next.createdAt);
  return left;
}

/** The messages that something is missing before. */
export function messagesAfterGaps(messages: readonly ChannelMessage[], gaps: HistoryGaps): ReadonlySet<string> {
  const after = gaps.flatMap((time) => messages.find(({ createdAt }) => createdAt >= time)?.id ?? []);
  return new Set(after);
}
