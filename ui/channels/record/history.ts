import type { HistoryStretch } from "./history-gaps";
import { type ChannelMessage, isStoredId } from "./message";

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
 * What was deleted while frames were missed: it was here when the stretch was asked for, lies within it, and the stretch
 * doesn't have it. One of the same moment as either end may stand right beside it.
 */
export function deletedMeanwhile(
  whenAsked: readonly ChannelMessage[],
  { messages, reachesStart, reachesEnd }: HistoryStretch,
): string[] {
  const found = new Set(messages.map(({ id }) => id));
  const first = messages[0]?.createdAt ?? "";
  const last = messages.at(-1)?.createdAt ?? "";
  const isWithin = ({ createdAt }: ChannelMessage) =>
    (reachesStart || createdAt > first) && (reachesEnd || createdAt < last);
  return whenAsked
    .filter((message) => isStoredId(message.id) && isWithin(message) && !found.has(message.id))
    .map(({ id }) => id);
}
