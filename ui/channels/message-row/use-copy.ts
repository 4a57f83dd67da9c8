/*
 * Copies a message's link or its text, and tells by `copied` which of the two it was.
 */
import { buildMessageAnchor, stripControlChars, useCopied } from "@core";
import { type ChannelMessage, fileNamesOf, withoutAttachmentTokens } from "../record";

export type Copied = "link" | "text";

export function useCopy(message: ChannelMessage, channelSlug: string, isSent: boolean) {
  const { copied, copy } = useCopied<Copied>();
  return {
    copied,
    // Only a sent message gives a link; its text can be copied earlier, with file names standing
    // in for missing words.
    copyLink: () => isSent && copy("link", buildMessageAnchor(channelSlug, message.id)),
    copyText: () =>
      copy("text", withoutAttachmentTokens(stripControlChars(message.content)).trim() || fileNamesOf(message)),
  };
}
