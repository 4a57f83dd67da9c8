/*
 * Serves three routes that list a channel's threads, change their notes and name them from their
 * first message. A thread is not stored as such: it is derived from messages, while title, tags,
 * pin and closed mark live in a record under the root message's id. The list route puts both
 * together. The two changing routes look up the root, lay their change over the earlier notes and
 * pass the result to one shared writer, which also tells the hub.
 */
import { z } from "zod";
import { joinedChannel, readableChannel } from "../channels/channel-access";
import type { Channel } from "../channels/channels";
import { excerpt, type Message, messageById, metadataOf } from "../channels/messages";
import type { Api } from "../core/api";
import { limit } from "../core/paging";
import { type Records, recordsOf } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import type { Store } from "../core/store";
import type { Engine } from "../engine";

/** What people have made of a thread; its id is that of the thread's first message. */
export interface TopicNotes {
  id: string;
  title?: string;
  isClosed?: boolean;
  /**
   * The SQL in threadsOf reads this key by name to find and sort pinned threads, so a rename has
   * to reach it too.
   */
  pinned?: boolean;
  tags?: string[];
}

export const topicNotes = (store: Store): Records<TopicNotes> => recordsOf(store, "topic");

interface Thread extends Message {
  replies: number;
  last_reply_at: string | null;
}

/** How far back a channel is searched for threads. */
const newestMessages = 5000;
const longestTitle = 60;
const mostTags = 50;

/** The threads of a channel, and what came in from Slack; those with the latest words first, pinned ones before them. */
function threadsOf(store: Store, channelId: string, source: "slack" | "web" | undefined, count: number): Thread[] {
  // A reply among the newest messages brings in its root, however old that is. A root without
  // replies is listed only if it came from Slack or is pinned. CROSS JOIN makes SQLite start from
  // the few roots and look each one up. `IS` yields false instead of NULL for messages without a
  // bridge, so they count as web. Replies are counted in full, beyond the searched window.
  return store.all<Thread>(
    `WITH newest AS (
       SELECT id, parent_id, metadata FROM messages WHERE channel_id = :channelId
       ORDER BY created_at DESC LIMIT ${newestMessages}
     ), roots AS (
       SELECT parent_id AS id FROM newest WHERE parent_id IS NOT NULL
       UNION SELECT id FROM newest WHERE parent_id IS NULL AND metadata ->> 'bridge' = 'slack'
       UNION SELECT id FROM records INDEXED BY records_by_scope WHERE kind = 'topic' AND scope = :channelId AND data ->> 'pinned'
     ), latest AS (
       SELECT root.n, count(reply.id) AS replies, max(reply.created_at) AS last_reply_at,
         EXISTS (SELECT 1 FROM records WHERE kind = 'topic' AND id = root.id AND data ->> 'pinned') AS pinned,
         coalesce(max(reply.created_at), root.created_at) AS spoken_at
       FROM roots CROSS JOIN messages root ON root.id = roots.id LEFT JOIN messages reply ON reply.parent_id = root.id
       WHERE :source IS NULL OR (root.metadata ->> 'bridge' IS 'slack') = (:source = 'slack')
       GROUP BY root.id ORDER BY pinned DESC, spoken_at DESC LIMIT :count
     )
     SELECT root.*, replies, last_reply_at FROM latest JOIN messages root ON root.n = latest.n
     ORDER BY pinned DESC, spoken_at DESC`,
    { channelId, source: source ?? null, count },
  );
}

/** What somebody made of the tags `base`, when others may have changed them since. */
function retagged(stored: string[], tags: string[], base = stored): string[] {
  // With stored a, b, c, base a, b and tags b, d, the result is b, c, d: a was taken out by this
  // person, c was added by somebody else meanwhile. A tag in both base and tags that is no longer
  // stored stays removed.
  const isKept = (tag: string) => tags.includes(tag) || !base.includes(tag);
  return [...new Set([...stored.filter(isKept), ...tags.filter((tag) => !base.includes(tag))])];
}

/** The first sentence, without a greeting, as a title. */
function titleFrom(content: string): string {
  const words = excerpt(content, 1000).replace(/^(@[\w-]+|hi|hello|hey|good morning)[\s,!.:]+/i, "");
  const sentence = /^.+?(?=[.!?](\s|$)|$)/.exec(words)?.[0] ?? "";
  // A cut at 60 may fall inside a word, so the last piece goes; a single word without spaces keeps
  // its 60 characters.
  const short = sentence.length > longestTitle ? sentence.slice(0, longestTitle).replace(/\s+\S*$/, "") : sentence;
  return short.charAt(0).toUpperCase() + short.slice(1);
}

/** The longer conversations of a channel, seen as topics that people sort, name and close. */
export function registerTopics(api: Api, engine: Engine): void {
  const { store } = engine;
  const notes = topicNotes(store);
  const note = (channel: Channel, next: TopicNotes) =>
    store.write(() => {
      notes.put(channel.id, next);
      engine.hub.toolChanged(channel.id, "conversations");
    });

  const find = (channel: Channel, id: string): Message => {
    const root = messageById(store, id);
    // An unknown id, a message of another channel and a reply all end in the same refusal.
    if (root?.channel_id !== channel.id || root.parent_id !== null) throw notFound("conversation");
    return root;
  };

  api.user("GET /api/channels/:slug/conversations", ({ person, params, query }) => {
    const channel = readableChannel(engine, person, params.slug);
    const { limit: count, source } = query({
      limit: limit(50, 50),
      source: z.enum(["slack", "web"]).optional().catch(undefined),
    });
    const asked = new Set(engine.turns.questions.inChannel(channel.id).map(({ parentId }) => parentId));
    return {
      conversations: threadsOf(store, channel.id, source, count).map((root) => {
        const { title, isClosed, pinned = false, tags = [] } = notes.get(root.id) ?? { id: root.id };
        // Newest first, so writers[0] is the latest reply. It has to be read before reverse()
        // below, which turns the array in place. Without replies the lookup gets null, and `n =
        // NULL` matches no row.
        const writers = store.all<Pick<Message, "n" | "author_name">>(
          "SELECT n, author_name FROM messages WHERE parent_id = ? ORDER BY created_at DESC, n DESC LIMIT 100",
          root.id,
        );
        // Only of this one the first words, too: they may be long.
        const last = store.get<Pick<Message, "content">>(
          "SELECT substr(content, 1, 500) AS content FROM messages WHERE n = ?",
          writers[0]?.n ?? null,
        );
        // Closed wins over waiting. Participants start with the root's author, then follow in the
        // order of their first words among the newest 100 replies, while replyCount covers them
        // all.
        return {
          id: root.id,
          title: title || excerpt(root.content.split("\n")[0] ?? "") || excerpt(root.content) || "Untitled",
          status: isClosed ? "resolved" : asked.has(root.id) ? "waiting" : "active",
          source: metadataOf(root)?.bridge === "slack" ? "slack" : "web",
          tags,
          pinned,
          authorId: root.author_id,
          authorName: root.author_name,
          authorType: root.author_type === "agent" ? "agent" : "user",
          content: root.content,
          createdAt: root.created_at,
          lastReplyAt: root.last_reply_at ?? undefined,
          lastReplyContent: last?.content,
          replyCount: root.replies,
          participants: [...new Set([root.author_name, ...writers.reverse().map(({ author_name }) => author_name)])],
        };
      }),
    };
  });

  api.user("PATCH /api/channels/:slug/conversations/:id", ({ person, params, body }) => {
    const channel = joinedChannel(engine, person, params.slug);
    const { id } = find(channel, params.id);
    const tagList = z.array(z.string().trim().toLowerCase().min(1).max(60)).max(mostTags);
    // base_tags is taken out here so that it does not end up in the stored notes with the other
    // changes.
    const { status, tags, base_tags, ...changes } = body({
      status: z.enum(["closed", "open"]).optional(),
      pinned: z.boolean().optional(),
      tags: tagList.optional(),
      base_tags: tagList.optional(),
    });
    const known = notes.get(id);
    // Without tags in the request the stored ones stay; an empty list is still a change and
    // removes what base holds.
    const kept = tags && retagged(known?.tags ?? [], tags, base_tags);
    // Both lists may be within the limit and their merger beyond it: 30 tags of others and 30 new
    // ones make 60.
    if (kept && kept.length > mostTags) throw new Refusal(400, `A conversation can have ${mostTags} tags.`);
    note(channel, {
      ...known,
      id,
      ...changes,
      ...(status && { isClosed: status === "closed" }),
      ...(kept && { tags: kept }),
    });
    return {};
  });

  api.user("POST /api/channels/:slug/conversations/:id/auto-title", ({ person, params }) => {
    const channel = joinedChannel(engine, person, params.slug);
    const { id, content } = find(channel, params.id);
    const title = titleFrom(content);
    // A message that leaves no words for a title keeps its earlier notes, and the caller gets an
    // empty title.
    if (title) note(channel, { ...notes.get(id), id, title });
    return { title };
  });
}
