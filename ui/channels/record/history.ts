import type { HistoryStretch } from "./history-gaps";
import { type ChannelMessage, isStoredId } from "./message";
import { isBroadcastReply } from "./top-level";

const byTime = (a: ChannelMessage, b: ChannelMessage) =>
  a.createdAt < b.createdAt ? -1 : Number(a.createdAt > b.createdAt);

/**
 * Lays a loaded page over the live list. What was not stored yet stays, unless the page holds its stored message. So does
 * what no page tells of a message, such as that the user has saved it.
 */
export function mergeMessageHistory(current: ChannelMessage[], page: ChannelMessage[]): ChannelMessage[] {
  const fromPage = new Set(page.map((message) => message.id));
  const kept = current.filter((message) => !(message.serverId && fromPage.has(message.serverId)));
  const merged = new Map(kept.map((message) => [message.id, message]));
  for (const message of page) merged.set(message.id, { ...merged.get(message.id), ...message });
  return [...merged.values()].sort(byTime);
}

/**
 * Leaves out what was deleted while frames were missed: it was here when the newest messages were asked for, lies among
 * them, and they don't have it. One of the same moment as their first may stand right before them.
 */
export function dropDeletedMeanwhile(
  current: ChannelMessage[],
  whenAsked: ChannelMessage[],
  { messages, reachesStart }: Pick<HistoryStretch, "messages" | "reachesStart">,
): ChannelMessage[] {
  const known = new Set(whenAsked.map((message) => message.id));
  const fromPage = new Set(messages.map((message) => message.id));
  const first = reachesStart ? "" : (messages[0]?.createdAt ?? "");
  return current.filter((message) => {
    const listedByPage = (!message.parentId || isBroadcastReply(message)) && isStoredId(message.id);
    return !(listedByPage && known.has(message.id) && message.createdAt > first && !fromPage.has(message.id));
  });
}
