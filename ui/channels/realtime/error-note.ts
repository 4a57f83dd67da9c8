/*
 * Makes ids for rows created on the client, and the system message that shows an error code in a
 * channel.
 */
import { idempotencyErrorText } from "@core";
import { type ChannelMessage, NOTE_ID_PREFIX } from "../record";

/**
 * Short fractions are padded: 0.5 is "0.i" in base 36, which gives "i0000" for length 5.
 */
export const clientId = (prefix: string, length: number) =>
  `${prefix}${Date.now()}_${Math.random()
    .toString(36)
    .slice(2, 2 + length)
    .padEnd(length, "0")}`;

/** What the engine says against something that its user has sent. */
export function errorNote(code: string, createdAt = new Date().toISOString()): ChannelMessage {
  const text = idempotencyErrorText(code) ?? (code.trim() || "Something went wrong.");
  return {
    id: clientId(NOTE_ID_PREFIX, 6),
    authorId: "system",
    authorType: "system",
    authorName: "System",
    content: `\u26a0\ufe0f ${text}`,
    mentions: [],
    createdAt,
    parentId: null,
    replyCount: 0,
  };
}
