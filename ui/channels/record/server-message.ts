import { isEmoji } from "@shared/is-emoji";
import { isRecord } from "@shared/is-record";
import type { AuthorType, ChannelMessage, MessageAttachment, MessageMetadata, MessageReaction } from "./message";

const MAX_METADATA_TEXT = 65_536;

/** Other texts are no reactions, whoever lets them through. */
export const withEmoji = (reactions: readonly MessageReaction[]): MessageReaction[] =>
  reactions.filter(({ emoji }) => isEmoji(emoji));

/** A message as the engine's history lists it. */
export interface ChannelMessageRow {
  id: string;
  /** The key under which this user has sent it. Not every engine tells it. */
  client_request_id?: string | null;
  author_id: string;
  author_type: AuthorType;
  author_name: string;
  content: string;
  /** JSON text of a list of `{ slug }`. */
  mentions?: string | null;
  created_at: string;
  parent_id?: string | null;
  broadcast?: boolean;
  reply_count?: number | null;
  last_reply_at?: string | null;
  /** Names joined by "|". */
  reply_authors?: string | null;
  is_pinned?: unknown;
  /** Not every engine tells these two. */
  is_bookmarked?: unknown;
  edited_at?: string | null;
  attachments?: {
    id: string;
    file_name: string;
    file_type: string;
    file_size: number;
    width?: number | null;
    height?: number | null;
  }[];
  reactions?: MessageReaction[];
  metadata?: unknown;
}

/** Metadata that cannot be used is left out: the message's text still stands. */
export function parseMessageMetadata(value: unknown): MessageMetadata | undefined {
  if (isRecord(value)) return value;
  if (typeof value !== "string" || value.length > MAX_METADATA_TEXT) return undefined;
  try {
    const parsed: unknown = JSON.parse(value);
    return isRecord(parsed) ? parsed : undefined;
  } catch {
    return undefined;
  }
}

function parseMentions(text: string): string[] {
  const mentions: { slug: string }[] = JSON.parse(text);
  return mentions.map((mention) => mention.slug);
}

/** Throws when `mentions` is not JSON: the caller treats the page as one that did not load. */
export function normaliseServerMessage(row: ChannelMessageRow): ChannelMessage {
  return {
    id: row.id,
    ...(row.client_request_id && { clientRequestId: row.client_request_id }),
    authorId: row.author_id,
    authorType: row.author_type,
    authorName: row.author_name,
    content: row.content,
    mentions: row.mentions ? parseMentions(row.mentions) : [],
    createdAt: row.created_at,
    parentId: row.parent_id || null,
    broadcast: row.broadcast === true,
    replyCount: row.reply_count || 0,
    lastReplyAt: row.last_reply_at || null,
    replyAuthors: (row.reply_authors ?? "").split("|").filter(Boolean),
    isPinned: Boolean(row.is_pinned),
    ...(row.is_bookmarked !== undefined && { isBookmarked: Boolean(row.is_bookmarked) }),
    ...(row.edited_at && { editedAt: row.edited_at }),
    attachments: (row.attachments ?? []).map((file) => ({
      id: file.id,
      fileName: file.file_name,
      fileType: file.file_type,
      fileSize: file.file_size,
      width: file.width,
      height: file.height,
    })),
    reactions: withEmoji(row.reactions ?? []),
    metadata: parseMessageMetadata(row.metadata),
  };
}

const isRow = (value: unknown): value is ChannelMessageRow =>
  isRecord(value) && typeof value["id"] === "string" && typeof value["content"] === "string";

/** The messages of a history answer. Raises when it holds none, not even an empty list. */
export function parseMessageHistory(answer: unknown): ChannelMessage[] {
  const messages = isRecord(answer) ? answer["messages"] : undefined;
  if (!Array.isArray(messages)) throw new Error("The answer has no messages");
  return messages.filter(isRow).map(normaliseServerMessage);
}

/** The message of an answer about a single one. */
export function parseMessageAnswer(answer: unknown): ChannelMessage | null {
  const message = isRecord(answer) ? answer["message"] : undefined;
  return isRow(message) ? normaliseServerMessage(message) : null;
}

/** Whether a reply can be posted to the channel as well. */
export function historySupportsThreadBroadcast(answer: unknown): boolean {
  const capabilities = isRecord(answer) ? answer["capabilities"] : undefined;
  return isRecord(capabilities) && capabilities["threadBroadcast"] === true;
}

/** The fields of a live `message` frame. */
export interface MessageFrame {
  id: string;
  authorId: string;
  authorType: AuthorType;
  authorName: string;
  content: string;
  mentions?: string[];
  createdAt: string;
  parentId?: string | null;
  broadcast?: unknown;
  attachments?: MessageAttachment[];
  metadata?: unknown;
  guest?: unknown;
  /** It was missed, and comes now. */
  replayed?: unknown;
}

export function messageFromFrame(frame: MessageFrame): ChannelMessage {
  return {
    id: frame.id,
    authorId: frame.authorId,
    authorType: frame.authorType,
    authorName: frame.authorName,
    content: frame.content,
    mentions: frame.mentions ?? [],
    createdAt: frame.createdAt,
    parentId: frame.parentId ?? null,
    broadcast: frame.broadcast === true,
    replyCount: 0,
    attachments: frame.attachments ?? [],
    metadata: parseMessageMetadata(frame.metadata),
    guest: Boolean(frame.guest),
  };
}
