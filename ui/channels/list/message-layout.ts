import { dateFormat, parseEngineTime } from "@core";
import {
  type ChannelMessage,
  isBroadcastReply,
  isOptimisticId,
  isStoredId,
  type ReadMarker,
  type Skin,
} from "../record";

/** A message of the same author within this time continues the one before. */
export const GROUP_WINDOW_MS = 60_000;

const SHORT_DAY = dateFormat("en-US", { weekday: "short", month: "short", day: "numeric" });

const dayOf = (time: string | number) => new Date(parseEngineTime(time) ?? Number.NaN).toDateString();

/** "Today", "Yesterday", else the day with its date. Empty for a time that cannot be read: the message still shows. */
export function dayLabel(time: string, now = Date.now()): string {
  const at = parseEngineTime(time);
  if (at === null) return "";
  const day = dayOf(at);
  if (day === dayOf(now)) return "Today";
  const yesterday = new Date(now);
  yesterday.setDate(yesterday.getDate() - 1);
  return day === yesterday.toDateString() ? "Yesterday" : SHORT_DAY.format(at);
}

export const startsDay = (message: ChannelMessage, before: ChannelMessage | undefined): boolean =>
  !before || dayOf(message.createdAt) !== dayOf(before.createdAt);

/** Whether a message is drawn as a continuation of the one before, without a head of its own. */
export function isGrouped(message: ChannelMessage, before: ChannelMessage | undefined, skin: Skin): boolean {
  if (!before || message.authorId !== before.authorId || message.metadata?.["blocks"]) return false;
  if ((skin === "new" && isBroadcastReply(message)) || startsDay(message, before)) return false;
  return Date.parse(message.createdAt) - Date.parse(before.createdAt) < GROUP_WINDOW_MS;
}

export interface UnreadState {
  /** The message that the user marked the channel unread from. */
  unreadFromId?: string | null;
  /** When the user last read the channel. */
  unreadSince?: string | null;
  dismissed: boolean;
}

/** Where the new messages begin, or -1. */
export function unreadBoundaryIndex(
  messages: ChannelMessage[],
  userId: string,
  { unreadFromId, unreadSince, dismissed }: UnreadState,
): number {
  const marked = unreadFromId ? messages.findIndex((message) => message.id === unreadFromId) : -1;
  if (marked !== -1 || !unreadSince || dismissed) return marked;
  // Notes of this program are no news from others.
  return messages.findIndex(
    ({ id, createdAt, authorId }) => createdAt > unreadSince && authorId !== userId && isStoredId(id),
  );
}

export interface ReadReceipt {
  messageId: string;
  readers: string[];
}

/** Who has read the user's latest stored message. */
export function readReceipt(messages: ChannelMessage[], userId: string, markers: ReadMarker[]): ReadReceipt | null {
  const latest = messages.findLast((message) => message.authorId === userId && !isOptimisticId(message.id));
  if (!latest) return null;
  const readers = markers
    .filter((marker) => marker.userId !== userId && marker.userName && marker.lastReadAt >= latest.createdAt)
    .map((marker) => marker.userName);
  return readers.length ? { messageId: latest.id, readers } : null;
}
