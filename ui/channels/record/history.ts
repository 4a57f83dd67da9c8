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
 * Leaves out what was deleted while frames were missed: it was here when the page was asked for, it is as new as the
 * page, and the page does not have it.
 */
export function dropDeletedMeanwhile(
  current: ChannelMessage[],
  whenAsked: ChannelMessage[],
  page: ChannelMessage[],
): ChannelMessage[] {
  const known = new Set(whenAsked.map((message) => message.id));
  const fromPage = new Set(page.map((message) => message.id));
  // An empty page means that nothing is left.
  const oldest = page.map((message) => message.createdAt).sort()[0] ?? "";
  return current.filter((message) => {
    const listedByPage = (!message.parentId || isBroadcastReply(message)) && isStoredId(message.id);
    return !(listedByPage && known.has(message.id) && message.createdAt >= oldest && !fromPage.has(message.id));
  });
}
