/** Structured extras of a message: `blocks`, `source` and `event`, `trace_id`, `tool_calls`, `external_agent_run`. */
export type MessageMetadata = Record<string, unknown>;

export interface MessageAttachment {
  /** "att_" and more, as in the content's token `[attachment:att_...]`. */
  id: string;
  fileName: string;
  fileType: string;
  /** Bytes. */
  fileSize: number;
  /** Pixels; images only. */
  width?: number | null;
  height?: number | null;
  /** What its author has chosen, as long as the engine doesn't have it. */
  file?: Blob;
}

export interface MessageReaction {
  emoji: string;
  count: number;
  /** Ids of the users who reacted with it. */
  users: string[];
}

export type AuthorType = "user" | "agent" | "system";
export type SendStatus = "sending" | "sent" | "failed";

/** Only on rows that this client shows before the engine has stored them; a settled message has only the key. */
export interface ChannelMessageSendState {
  sendStatus?: SendStatus;
  /** The stored message's id, once the send was acknowledged. */
  serverId?: string;
  /** A retry sends it again, so that the engine stores the message once. */
  clientRequestId?: string;
  /** A reply that was also sent to the channel. */
  alsoSend?: true;
}

/** A message in a channel or a direct message, whatever it came from: history, a live frame, or this user's own send. */
export interface ChannelMessage extends ChannelMessageSendState {
  /** Begins with "_opt_" before it is stored, and with "_err_" for a note of this client. */
  id: string;
  authorId: string;
  authorType: AuthorType;
  authorName: string;
  /** Markdown, with `[attachment:att_...]` where a file belongs. */
  content: string;
  mentions: string[];
  /** ISO 8601; compared as text. */
  createdAt: string;
  /** The thread's root for a reply. */
  parentId: string | null;
  /** A reply that was also posted to the channel. */
  broadcast?: boolean;
  replyCount: number;
  lastReplyAt?: string | null;
  /** Names, each once, in order of first reply. */
  replyAuthors?: string[];
  isPinned?: boolean;
  isBookmarked?: boolean;
  attachments?: MessageAttachment[];
  reactions?: MessageReaction[];
  metadata?: MessageMetadata;
  /** The author takes part as a guest. */
  guest?: boolean;
  editedAt?: string;
  /** Edits that this client has seen. */
  editCount?: number;
}

export const OPTIMISTIC_ID_PREFIX = "_opt_";
export const NOTE_ID_PREFIX = "_err_";

/** The same before and after the message is stored, so that its row keeps the focus. */
export const rowKeyOf = ({ id, clientRequestId }: ChannelMessage): string => clientRequestId ?? id;

export const isOptimisticId = (id: string): boolean => id.startsWith(OPTIMISTIC_ID_PREFIX);

/** Only such a message can be replied to, reacted to, pinned or linked: the engine knows its id. */
export const isStoredId = (id: string): boolean => !isOptimisticId(id) && !id.startsWith(NOTE_ID_PREFIX);
