import { onUserAuthCleared, windowStore } from "@core";

/** Detail: `slug`, the draft key. */
export const QUEUED_DRAFT_EVENT = "qor:channel-draft";
const QUEUED_KEY_PREFIX = "qor:channel-draft-pending:";

/** Hands a text to the composer of a draft key, which may open only later. True when it will get there. */
export function queueChannelDraft(key: string, text: string): boolean {
  if (!text || !windowStore.set(QUEUED_KEY_PREFIX + key, text)) return false;
  window.dispatchEvent(new CustomEvent(QUEUED_DRAFT_EVENT, { detail: { slug: key } }));
  return true;
}

/** The text that waits for a composer, which only the first to ask gets. */
export function takeChannelDraft(key: string): string | null {
  const text = windowStore.get(QUEUED_KEY_PREFIX + key);
  if (text) windowStore.set(QUEUED_KEY_PREFIX + key, null);
  return text || null;
}

// A text may wait for a composer that never opens, as in a channel that its writer has left.
onUserAuthCleared(() => {
  for (const key of Object.keys(sessionStorage)) {
    if (key.startsWith(QUEUED_KEY_PREFIX)) windowStore.set(key, null);
  }
});

/** Under it waits what comes back to the composer of a draft key: its author wrote it, so it is always added. */
export const returnedKey = (key: string): string => `returned:${key}`;

export const addToDraft = (current: string, text: string): string =>
  current && text ? `${current.trimEnd()} ${text}` : current || text;

/** Adds a queued text to what is written already, unless it is in there. */
export function mergeQueuedDraft(current: string, queued: string): string {
  if (!current) return queued;
  return current.includes(queued.trim()) ? current : addToDraft(current, queued);
}

/** The beginning of a message to an agent. */
export function mentionDraft(slug: string): string {
  const known = slug.replace(/[^A-Za-z0-9_-]/g, "");
  return known && `@${known} `;
}
