import { type ChannelMessage, isOptimisticId, isStoredId } from "./message";
import { withoutAttachmentTokens } from "./message-text";

/** The engine's acknowledgement of a keyed send. */
export interface CommandAck {
  clientRequestId?: unknown;
  applied?: unknown;
  deduplicated?: unknown;
  result?: unknown;
}

/** The changed list, and the id of the row that was touched: its send timer is to end. */
export interface SendOutcome {
  next: ChannelMessage[];
  tempId: string;
}

type StoredMessage = Pick<ChannelMessage, "id" | "authorId" | "parentId" | "content">;

/** The engine may add a file's token or reflow white space; the text stays the same. */
const comparable = (content: string) => withoutAttachmentTokens(content).replace(/\s+/g, " ").trim();

export function findOptimisticByKey(messages: ChannelMessage[], clientRequestId: unknown): number {
  if (typeof clientRequestId !== "string") return -1;
  return messages.findIndex((row) => isOptimisticId(row.id) && row.clientRequestId === clientRequestId);
}

/** Which of this user's unsettled rows a stored message is: the acknowledged one, else the first with the same text. */
export function findOptimisticMatch(messages: ChannelMessage[], stored: StoredMessage): number {
  const acknowledged = messages.findIndex((row) => isOptimisticId(row.id) && row.serverId === stored.id);
  if (acknowledged !== -1) return acknowledged;
  const text = comparable(stored.content);
  return messages.findIndex(
    (row) =>
      isOptimisticId(row.id) &&
      !row.serverId &&
      row.authorId === stored.authorId &&
      (row.parentId || null) === (stored.parentId || null) &&
      comparable(row.content) === text,
  );
}

const isWaiting = ({ sendStatus }: ChannelMessage) => sendStatus === "sending";

/** As much as two computers' clocks are usually apart. */
const CLOCKS_APART_MS = 60_000;

/**
 * Brings the waiting rows in line with what was loaded, which may hold their stored messages before the acknowledgement
 * comes. They are known by their keys. Where the engine tells none, a message of the same text takes on the row's key,
 * under which the host still keeps it. One that was stored before the row was written is another of the same text; so may
 * be one that has only pictures. The rows that are left stand below all that is stored, as they will for everybody.
 */
export function settleWaiting(messages: ChannelMessage[]): ChannelMessage[] {
  const wordsOf = ({ content }: ChannelMessage) => comparable(content) || content;
  const storedKeys = new Set(messages.flatMap(({ id, clientRequestId }) => (isStoredId(id) && clientRequestId) || []));
  const settled = messages.filter(
    ({ id, clientRequestId = "" }) => !isOptimisticId(id) || !storedKeys.has(clientRequestId),
  );
  for (const row of settled.filter(isWaiting)) {
    const writtenAt = new Date(Date.parse(row.createdAt) - CLOCKS_APART_MS).toISOString();
    const index = settled.findIndex(
      (message) =>
        isStoredId(message.id) &&
        !message.clientRequestId &&
        message.authorId === row.authorId &&
        message.parentId === row.parentId &&
        message.createdAt >= writtenAt &&
        wordsOf(message) === wordsOf(row),
    );
    const stored = settled[index];
    if (!stored) continue;
    settled[index] = { ...stored, clientRequestId: row.clientRequestId };
    settled.splice(settled.indexOf(row), 1);
  }
  const end = settled.findLastIndex(({ id }) => isStoredId(id)) + 1;
  const above = settled.slice(0, end);
  return [...above.filter((row) => !isWaiting(row)), ...above.filter(isWaiting), ...settled.slice(end)];
}

export function ackedMessageId(ack: CommandAck): string | null {
  const { result } = ack;
  if (typeof result !== "object" || result === null || !("messageId" in result)) return null;
  return typeof result.messageId === "string" ? result.messageId : null;
}

function settled(row: ChannelMessage, id: string): ChannelMessage {
  const { sendStatus: _status, serverId: _serverId, ...rest } = row;
  return { ...rest, id };
}

export function reconcileCommandAck(messages: ChannelMessage[], ack: CommandAck): SendOutcome | undefined {
  const index = findOptimisticByKey(messages, ack.clientRequestId);
  const row = messages[index];
  if (!row) return undefined;
  const messageId = ackedMessageId(ack);
  if (ack.applied === false || !messageId) {
    return { next: messages.with(index, { ...row, sendStatus: "failed" }), tempId: row.id };
  }
  if (messages.some((message) => message.id === messageId)) {
    return { next: messages.toSpliced(index, 1), tempId: row.id };
  }
  const next =
    ack.deduplicated === true ? settled(row, messageId) : { ...row, serverId: messageId, sendStatus: "sent" as const };
  return { next: messages.with(index, next), tempId: row.id };
}

export function markSendFailedByKey(messages: ChannelMessage[], clientRequestId: unknown): SendOutcome | undefined {
  const index = findOptimisticByKey(messages, clientRequestId);
  const row = messages[index];
  return row && { next: messages.with(index, { ...row, sendStatus: "failed" }), tempId: row.id };
}
