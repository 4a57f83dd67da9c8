import { countText, cutText } from "@core";
import { type ChannelMessage, withoutAttachmentTokens, withoutFormatting } from "../record";

/** The first authors of a thread by name, each once, and how many more there are. */
export function distinctReplyAuthors(names: string[], limit = 3): { shown: string[]; extra: number } {
  const distinct = [...new Set(names.filter(Boolean))];
  return { shown: distinct.slice(0, limit), extra: Math.max(0, distinct.length - limit) };
}

export const newMessagesPillText = (count: number): string =>
  count > 0 ? countText(count, "new message") : "Jump to latest";

/** A thread's root in one line. */
export function broadcastRootPreview(root: ChannelMessage | undefined, limit = 80): string {
  if (!root) return "";
  const text = withoutFormatting(withoutAttachmentTokens(root.content)).replace(/\s+/g, " ").trim();
  if (!text) return "Attachment";
  return text.length > limit ? `${cutText(text, limit - 1).trimEnd()}…` : text;
}
