import { z } from "zod";
import type { Api } from "../core/api";
import { limit, readCursor, writeCursor } from "../core/paging";
import type { Store } from "../core/store";
import type { Engine } from "../engine";
import { canBeReached, excerpt, type Message } from "./messages";

/** What a person typed as a search of the text index: every word must occur, the last letters may be missing. */
function searchTerms(query: string): string {
  const words = query.match(/[\p{L}\p{N}]+/gu) ?? [];
  return words.map((word) => `"${word}"*`).join(" ");
}

/** The newest messages of one channel that hold the words. */
export function searchChannel(
  store: Store,
  channelId: string,
  query: string,
  count: number,
  authorType?: "user" | "agent",
) {
  const terms = searchTerms(query);
  if (!terms) return { results: [], total: 0 };
  const where = `FROM message_texts t JOIN messages m ON m.n = t.rowid
    WHERE message_texts MATCH :terms AND m.channel_id = :channelId AND (:authorType IS NULL OR m.author_type = :authorType)
      AND ${canBeReached("m")}`;
  const values = { terms, channelId, authorType: authorType ?? null };
  const results = store
    .all<Message>(`SELECT m.* ${where} ORDER BY m.created_at DESC LIMIT :count`, { ...values, count })
    .map(({ id, author_name, author_type, content, created_at, parent_id }) => ({
      id,
      author_name,
      author_type,
      content: excerpt(content, 2000),
      created_at,
      parent_id,
    }));
  return { results, total: store.get<{ total: number }>(`SELECT count(*) AS total ${where}`, values)?.total ?? 0 };
}

interface Hit extends Message {
  slug: string;
  channel_name: string;
  type: string;
  rank: number;
  snippet: string;
}

export function registerSearch(api: Api, { store }: Engine): void {
  api.user("GET /api/me/search/messages", ({ person, query }) => {
    const wanted = query({
      q: z.string().trim().min(1).max(500),
      channel: z.string().optional(),
      author_type: z.enum(["user", "agent", "system"]).optional(),
      limit: limit(20, 50),
      cursor: z.string().optional(),
    });
    const terms = searchTerms(wanted.q);
    if (!terms) return { results: [], nextCursor: null };
    const [rank = null, n = null] = readCursor(wanted.cursor) ?? [];
    const hits = store.all<Hit>(
      `SELECT * FROM (
         SELECT m.*, c.slug, c.type, coalesce(u.name, c.name) AS channel_name, bm25(message_texts) AS rank,
           snippet(message_texts, 0, '«', '»', '…', 24) AS snippet
         FROM message_texts JOIN messages m ON m.n = message_texts.rowid JOIN channels c ON c.id = m.channel_id
         LEFT JOIN members own ON own.channel_id = c.id AND own.member_id = :me
         LEFT JOIN members peer ON c.type = 'dm' AND peer.channel_id = c.id AND peer.member_id <> :me
         LEFT JOIN users u ON u.id = peer.member_id
         WHERE message_texts MATCH :terms AND c.status = 'active' AND (c.is_private = 0 OR own.member_id IS NOT NULL)
           AND (:channel IS NULL OR c.slug = :channel) AND (:author IS NULL OR m.author_type = :author)
           AND ${canBeReached("m")}
       ) WHERE :rank IS NULL OR rank > :rank OR (rank = :rank AND n < :n)
       ORDER BY rank, n DESC LIMIT :count`,
      {
        me: person.id,
        terms,
        channel: wanted.channel ?? null,
        author: wanted.author_type ?? null,
        rank,
        n,
        count: wanted.limit + 1,
      },
    );
    const last = hits.length > wanted.limit ? hits[wanted.limit - 1] : undefined;
    return {
      results: hits.slice(0, wanted.limit).map((hit) => ({
        sourceType: "message",
        messageId: hit.id,
        channelId: hit.channel_id,
        channelSlug: hit.slug,
        channelName: hit.channel_name,
        channelType: hit.type,
        threadRootId: hit.parent_id,
        createdAt: hit.created_at,
        rank: hit.rank,
        snippet: excerpt(hit.snippet, 400),
        authorName: hit.author_name,
        authorType: hit.author_type,
        permalink: `qor://channel/${hit.slug}/message/${hit.id}`,
        deepLink: `qor://channel/${hit.slug}/message/${hit.id}`,
      })),
      nextCursor: last ? writeCursor([last.rank, last.n]) : null,
    };
  });
}
