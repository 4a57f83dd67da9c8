export interface TextPart {
  type: "text" | "reasoning";
  text: string;
  /** Under which the stream goes on with this part. */
  partId?: string;
}

export interface ToolCallPart {
  type: "tool-call";
  toolCallId: string;
  toolName: string;
  args?: unknown;
  /** Absent while the call runs. */
  result?: unknown;
  errorText?: string;
}

/** What an agent reports beside its words. */
export interface DataPart {
  type: "data";
  name: string;
  data: unknown;
}

export type ThreadPart = TextPart | ToolCallPart | DataPart;

export type ReplyStatus = { type: "running" } | { type: "complete" } | { type: "cancelled" } | FailedReply;

export interface FailedReply {
  type: "failed";
  error: string;
}

/** A file that went along with a message. */
export interface SentAttachment {
  id: string;
  name: string;
  mimeType: string;
  sizeBytes: number;
}

export interface ThreadMessage {
  /** The same for as long as the thread is there; a reply gets its `id` from the engine later. */
  key: string;
  id: string;
  role: "user" | "assistant";
  parts: readonly ThreadPart[];
  status: ReplyStatus;
  createdAt: number;
  attachments?: readonly SentAttachment[];
  /** Read from the conversation's record, of which only the words and what was proposed are shown. */
  stored?: true;
  /** Only of another version than the conversation's own: the question that it was written after, if any. */
  follows?: string | null;
}

export const messageText = ({ parts }: Pick<ThreadMessage, "parts">, separator = "\n"): string =>
  parts.flatMap((part) => (part.type === "text" ? [part.text] : [])).join(separator);

const newId = (): string => `msg_${crypto.randomUUID().replaceAll("-", "")}`;

export function userMessage(text: string, attachments?: readonly SentAttachment[]): ThreadMessage {
  const id = newId();
  return {
    key: id,
    id,
    role: "user",
    parts: [{ type: "text", text }],
    status: { type: "complete" },
    createdAt: Date.now(),
    ...(attachments?.length && { attachments }),
  };
}

export function emptyReply(): ThreadMessage {
  const id = newId();
  return { key: id, id, role: "assistant", parts: [], status: { type: "running" }, createdAt: Date.now() };
}
