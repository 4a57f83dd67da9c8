const THREAD = "thread:";

/** Whose draft it is: a channel's or direct message's, or a thread's. */
export type DraftTarget = { kind: "channel"; slug: string } | { kind: "thread"; slug: string; rootId: string };

/** The draft of a thread's reply box. That of a channel goes by the channel's slug. */
export const threadDraftKey = (slug: string, rootId: string): string => `${THREAD}${slug}:${rootId}`;

export function parseDraftKey(key: string): DraftTarget | null {
  if (!key) return null;
  if (!key.startsWith(THREAD)) return { kind: "channel", slug: key };
  const rest = key.slice(THREAD.length);
  const at = rest.lastIndexOf(":");
  if (at <= 0 || at === rest.length - 1) return null;
  return { kind: "thread", slug: rest.slice(0, at), rootId: rest.slice(at + 1) };
}
