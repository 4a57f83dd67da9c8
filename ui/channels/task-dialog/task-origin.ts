import type { ChannelMessage } from "../record";

/** A line that ties a task to the thread or agent's chat that it comes from. */
const ORIGIN = /\borigin:\s*(?:qor:\/\/agent\/[\w.-]+\/conversation\/[\w-]+|#?[a-z0-9][a-z0-9-]*\/cmsg_[\w-]+)/i;

export const taskOriginLine = (channelSlug: string, messageId: string): string => `origin: ${channelSlug}/${messageId}`;

/** The id of the message that a thread begins with. */
export const threadRootOf = ({ id, parentId }: Pick<ChannelMessage, "id" | "parentId">): string => parentId ?? id;

/** Adds the origin, unless the text names one. */
export function withTaskOriginLine(description: string, channelSlug: string, rootId: string): string {
  const text = description.trimEnd();
  if (ORIGIN.test(text)) return text;
  const line = taskOriginLine(channelSlug, rootId);
  return text ? `${text}\n\n${line}` : line;
}

export const messageTaskDescription = (
  description: string | undefined,
  channelSlug: string,
  message: Pick<ChannelMessage, "id" | "parentId">,
): string => withTaskOriginLine(description ?? "", channelSlug, threadRootOf(message));
