import { cutText, stripControlChars } from "@core";
import { withoutAttachmentTokens } from "../record";

const MAX_QUOTE = 2000;

/** The words of a message, without the places of its files. */
export const quotableText = (content: string): string =>
  cutText(withoutAttachmentTokens(stripControlChars(content)).trim(), MAX_QUOTE);

export interface ForwardedMessage {
  content: string;
  authorName: string;
  /** The name of the channel that it comes from; null for a direct message. */
  channel: string | null;
  note?: string;
}

/** A message as it is posted into another channel: quoted, with where it comes from, below the user's own words. */
export function forwardedText({ content, authorName, channel, note = "" }: ForwardedMessage): string {
  const quote = quotableText(content)
    .split("\n")
    .map((line) => `> ${line}`)
    .join("\n");
  const forwarded = `↪\uFE0E *Forwarded from ${channel === null ? "a direct message" : `#${channel}`} · ${authorName}*\n${quote}`;
  return note.trim() ? `${note.trim()}\n\n${forwarded}` : forwarded;
}
