import { windowStore } from "../session/page-storage";
import { sanitizeText } from "../text-guards";

const MAX_TEXT = 2000;

/** Leaves a text for the message box of an agent's chat. False when there is nothing to leave, or no place for it. */
export function stageChatPrefill(slug: string, text: string, appId?: string, at = Date.now()): boolean {
  const draft = sanitizeText(text, MAX_TEXT).trim();
  if (!slug || !draft) return false;
  if (!windowStore.set(`qor:chatPrefill:${slug}`, JSON.stringify({ slug, text: draft, at, appId }))) return false;
  window.dispatchEvent(new CustomEvent("qor:chat-prefill", { detail: { slug } }));
  return true;
}
