import { countText, cutText } from "@core";
import { type ChannelMessage, withoutAttachmentTokens, withoutFormatting } from "../record";

/** The first authors of a thread by name, each once, and how many more there are. */
export function distinctReplyAuthors(names: string[], limit = 3): { shown: string[]; extra: number } {
  const distinct = [...new Set(names.filter(Boolean))];
  return { shown: distinct.slice(0, limit), extra: Math.max(0, distinct.length - limit) };
}

export function newMessagesPillText(count: number, isMore = false): string {
  if (count <= 0) return "Jump to latest";
  return isMore ? `${count}+ new messages` : countText(count, "new message");
}

/** A thread's root in one line. */
export function broadcastRootPreview(root: ChannelMessage | undefined, limit = 80): string {
  if (!root) return "";
  const text = withoutFormatting(withoutAttachmentTokens(root.content)).replace(/\s+/g, " ").trim();
  if (!text) return "Attachment";
  return text.length > limit ? `${cutText(text, limit - 1).trimEnd()}…` : text;
}
