import {
  type ChannelMessage,
  findOptimisticMatch,
  isOptimisticId,
  isStoredId,
  type MessageFrame,
  messageFromFrame,
} from "../record";

export interface ReceivedMessage {
  next: ChannelMessage[];
  /** The own row that the stored message took the place of: its send timer is to end. */
  tempId?: string;
}

/** Counts a reply at the head of its thread; one that was not just written only where its head doesn't know of it. */
export function countReply(messages: ChannelMessage[], reply: ChannelMessage, isReplayed: boolean): ChannelMessage[] {
  const index = messages.findIndex((message) => message.id === reply.parentId);
  const root = messages[index];
  // It may have been loaded since, with the replies that were missed.
  if (!root || (isReplayed && (root.lastReplyAt ?? "") >= reply.createdAt)) return messages;
  const authors = root.replyAuthors ?? [];
  return messages.with(index, {
    ...root,
    replyCount: root.replyCount + 1,
    lastReplyAt: reply.createdAt,
    replyAuthors: authors.includes(reply.authorName) ? authors : [...authors, reply.authorName],
  });
}

/**
 * Puts a stored message into the list: in place of the sender's own row, or at the end; a repeat changes nothing. What
 * others wrote while the own message was on its way was stored before it, and stands above it for everybody; so does what
 * was missed. While much of that still comes in, the newest may have been loaded already.
 */
export function receiveMessage(messages: ChannelMessage[], frame: MessageFrame): ReceivedMessage {
  if (messages.some((message) => message.id === frame.id)) {
    const left = messages.findIndex((row) => isOptimisticId(row.id) && row.serverId === frame.id);
    return left === -1 ? { next: messages } : { next: messages.toSpliced(left, 1), tempId: messages[left]?.id };
  }
  const message = messageFromFrame(frame);
  const own = findOptimisticMatch(messages, message);
  const { id: tempId, clientRequestId } = messages[own] ?? {};
  const others = own === -1 ? messages : messages.toSpliced(own, 1);
  const newer = others.findIndex(({ id, createdAt }) => isStoredId(id) && createdAt > message.createdAt);
  const lastStored = others.findLastIndex(({ id }) => isStoredId(id));
  const newest = own === -1 && !frame.replayed ? others.length : Math.max(own, lastStored + 1);
  const place = newer === -1 ? newest : newer;
  // What its author wrote after it stays below it.
  const passed = tempId ? others.slice(own, place).filter(({ id }) => isOptimisticId(id)) : [];
  const next = [
    ...others.slice(0, place).filter((row) => !passed.includes(row)),
    tempId ? { ...message, clientRequestId } : message,
    ...passed,
    ...others.slice(place),
  ];
  return { next: message.parentId ? countReply(next, message, frame.replayed === true) : next, tempId };
}
