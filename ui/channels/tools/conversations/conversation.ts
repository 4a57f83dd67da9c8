/*
 * Talks to the engine about conversations: it fetches lists and replies, sends changes and asks
 * for titles. Answers are checked with zod, and damaged entries are repaired or dropped so that
 * one of them cannot spoil a whole list. After a change has been accepted, withChange works out
 * the new state locally, which lets the caller show it before the list is fetched again.
 */
import { RequestError, requestJson, safePath } from "@core";
import { z } from "zod";

/**
 * A text that is missing or of the wrong type becomes an empty string instead of failing the
 * entry.
 */
const text = z.string().catch("");

/**
 * Only the id has no fallback, so an entry without one is dropped; every other field falls back to
 * something that can be drawn.
 */
const conversation = z.object({
  /** That of its first message, too. */
  id: z.string(),
  title: text,
  status: text,
  /** "slack"; anything else was begun here. */
  source: text,
  tags: z.array(z.string()).catch([]),
  pinned: z.boolean().catch(false),
  authorId: text,
  authorName: text,
  authorType: text,
  /** Of the first message. */
  content: text,
  createdAt: text,
  lastReplyAt: z.string().nullish().catch(null),
  lastReplyContent: z.string().nullish().catch(null),
  replyCount: z.number().catch(0),
  participants: z.array(z.string()).catch([]),
});
export type ChannelConversation = z.infer<typeof conversation>;

/**
 * Replies arrive with other field names than conversations do. They are renamed here so that a
 * first message and a reply can share one component, and an author without a name goes by the id.
 */
const reply = z
  .object({
    id: z.string(),
    author_id: text,
    author_type: text,
    author_name: text,
    content: text,
    created_at: text,
  })
  .transform((message) => ({
    id: message.id,
    authorId: message.author_id,
    authorType: message.author_type,
    authorName: message.author_name || message.author_id,
    content: message.content,
    createdAt: message.created_at,
  }));
export type ConversationReply = z.infer<typeof reply>;

const channelPath = (slug: string) => safePath`/api/channels/${slug}`;
/**
 * The id is encoded because a slash or question mark in it would otherwise change the path.
 */
const pathOf = (slug: string, id: string) => `${channelPath(slug)}/conversations/${encodeURIComponent(id)}`;

export type ConversationSource = "all" | "slack" | "web";

/**
 * Asks for at most 50. For "all" the source parameter is left out altogether.
 */
export const fetchConversations = (
  { slug, source }: { slug: string; source: ConversationSource },
  signal?: AbortSignal,
): Promise<ChannelConversation[]> =>
  requestJson(`${channelPath(slug)}/conversations?limit=50${source === "all" ? "" : `&source=${source}`}`, {
    signal,
    // The outer object is parsed strictly, so an answer that is no object throws, while a missing
    // list counts as empty. Entries are then parsed one by one: a failed one has no data, becomes
    // an empty array and vanishes in flatMap.
    parse: (answer) =>
      z
        .object({ conversations: z.array(z.unknown()).default([]) })
        .parse(answer)
        .conversations.flatMap((value) => conversation.safeParse(value).data ?? []),
  });

/**
 * Replies are messages whose parent is the conversation, whose id is that of its first message. At
 * most 100 are asked for.
 */
export const fetchReplies = (
  { slug, id }: { slug: string; id: string },
  signal?: AbortSignal,
): Promise<ConversationReply[]> =>
  requestJson(`${channelPath(slug)}/messages?parentId=${encodeURIComponent(id)}&limit=100`, {
    signal,
    // Drops unusable replies one at a time, as the list of conversations does.
    parse: (answer) =>
      z
        .object({ messages: z.array(z.unknown()).default([]) })
        .parse(answer)
        .messages.flatMap((value) => reply.safeParse(value).data ?? []),
  });

/** One thing at a time. */
export type ConversationChange = { pinned: boolean } | { tags: string[] } | { status: "closed" | "open" };

/** With the tags that the user saw: those that others have added or removed since then stay so. */
export const changeConversation = (
  slug: string,
  { id, tags }: ChannelConversation,
  change: ConversationChange,
): Promise<unknown> =>
  requestJson(pathOf(slug, id), {
    method: "PATCH",
    json: "tags" in change ? { ...change, base_tags: tags } : change,
  });

/** What the list shows of a change that the engine has accepted. */
export const withChange = (known: ChannelConversation, change: ConversationChange): ChannelConversation =>
  "status" in change
    ? { ...known, status: change.status === "closed" ? "resolved" : "active" }
    : { ...known, ...change };

/** Has a title made from what was written. */
export async function autoTitleConversation(slug: string, id: string): Promise<string> {
  // A title of nothing but spaces is trimmed to nothing and fails here, which lands in the catch
  // below like a failed request.
  const parse = (answer: unknown) => z.object({ title: z.string().trim().min(1) }).parse(answer).title;
  try {
    // The await matters: if the promise were returned as it is, its rejection would pass by the
    // catch.
    return await requestJson(`${pathOf(slug, id)}/auto-title`, { method: "POST", parse });
  } catch (error) {
    // A 503 is told apart as titling not being available. Everything else, a bad answer included,
    // gets the general words.
    const isMissing = error instanceof RequestError && error.status === 503;
    throw new Error(isMissing ? "AI titling not available" : "Could not auto-title");
  }
}
