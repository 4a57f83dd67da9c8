export const CHANNEL_SLUG_RE = /^[a-z0-9][a-z0-9-]*$/;
/** Message, thread and conversation ids. */
export const LINK_ID_RE = /^[A-Za-z0-9_-]{1,64}$/;

export interface ChannelLink {
  slug: string;
  threadRootId: string | null;
  messageId: string | null;
}

/**
 * `qor://channel/<slug>[/thread/<id>][/message/<id>]`. A malformed id only widens the target, to the thread or the
 * channel; a malformed slug refuses the link.
 */
export function parseChannelDeepLink(url: unknown): ChannelLink | null {
  if (typeof url !== "string") return null;
  const match = /^qor:\/\/channel\/([^/?#]+)((?:\/[^/?#]+){0,4})\/?(?:[?#].*)?$/.exec(url);
  const slug = match?.[1] ?? "";
  if (!CHANNEL_SLUG_RE.test(slug)) return null;

  const link: ChannelLink = { slug, threadRootId: null, messageId: null };
  const [, firstName, firstId, secondName, secondId] = (match?.[2] ?? "").split("/");
  for (const [name, id] of [
    [firstName, firstId],
    [secondName, secondId],
  ]) {
    if (id === undefined) continue;
    const valid = LINK_ID_RE.test(id) ? id : null;
    if (name === "thread") link.threadRootId = valid;
    if (name === "message") link.messageId = valid;
  }
  return link;
}
