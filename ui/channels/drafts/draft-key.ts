/*
 * Turns a draft key back into the channel or thread that it names, or null when it names neither.
 */
import { THREAD_DRAFT } from "@shared/draft-names";

export { threadDraftKey } from "@shared/draft-names";

/** Whose draft it is: a channel's or direct message's, or a thread's. */
export type DraftTarget = { kind: "channel"; slug: string } | { kind: "thread"; slug: string; rootId: string };

export function parseDraftKey(key: string): DraftTarget | null {
  if (!key) return null;
  if (!key.startsWith(THREAD_DRAFT)) return { kind: "channel", slug: key };
  const rest = key.slice(THREAD_DRAFT.length);
  // A slug may hold colons, so the last one splits: "thread:a:b:c" gives slug "a:b" and root "c".
  const at = rest.lastIndexOf(":");
  if (at <= 0 || at === rest.length - 1) return null;
  return { kind: "thread", slug: rest.slice(0, at), rootId: rest.slice(at + 1) };
}
