import { setImmediate as nextTurn } from "node:timers/promises";
import { z } from "zod";
import type { Api } from "../core/api";
import { limit, readCursor, writeCursor } from "../core/paging";
import { type Asker, askerOf, type LookUp } from "../core/searches";
import type { Engine } from "../engine";
import { canBeReached, excerpt, type Message } from "./messages";
import { folded, snippetOf } from "./snippet";

/** Among so many of the best hits nearly always enough are for the eyes of whoever asks; if not, all are looked at. */
const usualCandidates = 1000;
/** Whoever may read no more messages than that has these looked at alone: most hits are for others' eyes. */
const fewMessages = 100_000;
const longestQuery = 500;
/** Each word costs a pass through the index, and so many tell any message from the others. */
const mostWords = 12;

/**
 * Up to so many words the best hits come first. To weigh each word in each message takes a pass through the index a word,
 * and whoever types a whole sentence knows what they look for: they get the newest.
 */
const mostWeighed = 3;
/** Of the messages that hold a common word only the newest are weighed: to weigh those of years takes seconds. */
const mostLookedAt = 200_000;
/** In milliseconds: long texts that say the same words again and again take far longer. What is not weighed comes last. */
const longestWeighing = 1000;

function wordsOf(query: string): string[] {
  const words = query
    .slice(0, longestQuery)
    .normalize()
    .match(/[\p{L}\p{N}]+/gu);
  return [...new Set(words)].slice(0, mostWords);
}

/** The index holds beginnings of up to so many letters as if they were words. */
const indexedBeginning = 3;
/** For longer ones it puts together where all words stand that begin so, and takes seconds for many millions. */
const mostPlaces = 5_000_000;

/** A search of the text index: every word must occur, the last letters may be missing unless too many words begin so. */
async function termsOf(lookUp: LookUp, words: string[]): Promise<string> {
  const long = words.filter((word) => word.length > indexedBeginning);
  const common = await lookUp<{ word: string }>(
    `SELECT key AS word FROM json_each(:beginnings) WHERE EXISTS (
       SELECT 1 FROM (
         SELECT sum(cnt) OVER (ROWS UNBOUNDED PRECEDING) AS places FROM message_words
         WHERE term >= value AND term < value || char(1114111))
       WHERE places > ${mostPlaces})`,
    { beginnings: JSON.stringify(Object.fromEntries(long.map((word) => [word, folded(word)]))) },
  );
  const whole = new Set(common.map(({ word }) => word));
  return words.map((word) => (whole.has(word) ? `"${word}"` : `"${word}"*`)).join(" ");
}

/** What is shown of a long text takes a while to find, so others have their turn after each. */
async function showEach<Hit, Shown>({ effort }: Engine, asker: Asker, hits: Hit[], show: (hit: Hit) => Shown) {
  const shown: Shown[] = [];
  for (const hit of hits) {
    shown.push(effort.count(asker.id, () => show(hit)));
    await nextTurn();
  }
  return shown;
}

interface ChannelSearch {
  channelId: string;
  query: string;
  count: number;
  authorType?: "user" | "agent" | undefined;
}

/** The newest messages of one channel that hold the words. */
export async function searchChannel(engine: Engine, asker: Asker, wanted: ChannelSearch) {
  const words = wordsOf(wanted.query);
  if (!words.length) return { results: [], total: 0 };
  const { channelId, count, authorType = null } = wanted;
  const found = await engine.searches.run(asker, async (lookUp) =>
    lookUp<{ n: number; total: number }>(
      `WITH hits AS MATERIALIZED (
         SELECT m.n, m.created_at FROM message_texts t JOIN messages m ON m.n = t.rowid
         WHERE message_texts MATCH :terms AND m.channel_id = :channelId
           AND (:authorType IS NULL OR m.author_type = :authorType) AND ${canBeReached("m")})
       SELECT n, (SELECT count(*) FROM hits) AS total FROM hits ORDER BY created_at DESC, n DESC LIMIT :count`,
      { terms: await termsOf(lookUp, words), channelId, authorType, count },
    ),
  );
  // The number of one that was deleted since may by now be that of another channel's.
  const messages = engine.store.all<Message>(
    `SELECT * FROM messages WHERE n IN (SELECT value FROM json_each(?)) AND channel_id = ?
     ORDER BY created_at DESC, n DESC`,
    JSON.stringify(found.map(({ n }) => n)),
    channelId,
  );
  const results = await showEach(engine, asker, messages, (message) => {
    const { id, author_name, author_type, content, created_at, parent_id } = message;
    return { id, author_name, author_type, content: excerpt(content, 2000), created_at, parent_id };
  });
  return { results, total: found[0]?.total ?? 0 };
}

/** The channels whose messages `:me` may read. */
const readable = `SELECT c.id FROM channels c LEFT JOIN members own ON own.channel_id = c.id AND own.member_id = :me
  WHERE c.status = 'active' AND (c.is_private = 0 OR own.member_id IS NOT NULL)`;

interface Hit extends Message {
  slug: string;
  channel_name: string;
  type: string;
}

export function registerSearch(api: Api, engine: Engine): void {
  api.user("GET /api/me/search/messages", async ({ person, query, request }) => {
    const wanted = query({
      q: z.string().trim().min(1).max(500),
      channel: z.string().optional(),
      author_type: z.enum(["user", "agent", "system"]).optional(),
      limit: limit(20, 50),
      cursor: z.string().optional(),
    });
    const words = wordsOf(wanted.q);
    if (!words.length) return { results: [], nextCursor: null };
    const [rank = null, n = null] = readCursor(wanted.cursor) ?? [];
    // People write most messages: only those of others are worth being picked out before.
    const writers = wanted.author_type === "user" ? null : (wanted.author_type ?? null);
    const matches = `WHERE message_texts MATCH :terms
      AND (:channel IS NULL OR +rowid IN (
        SELECT n FROM messages WHERE channel_id = (SELECT id FROM channels WHERE slug = :channel)))
      AND (:writers IS NULL OR +rowid IN (SELECT n FROM messages WHERE author_type = :writers))
      AND (:readsFew = 0 OR +rowid IN (SELECT n FROM messages WHERE channel_id IN (${readable})))`;
    const isWeighed = words.length <= mostWeighed;
    // First the best ones and only then what is shown of them: a common word stands in most messages.
    // The newest are looked at first: among equals they win, and each later one would push another out again.
    const hits = isWeighed
      ? `SELECT * FROM (
           SELECT rowid AS n, iif(in_time(${longestWeighing}), bm25(message_texts), 0) AS rank FROM message_texts ${matches} ORDER BY rowid DESC LIMIT ${mostLookedAt})
         WHERE :rank IS NULL OR rank > :rank OR (rank = :rank AND n < :n)
         ORDER BY rank, n DESC LIMIT :candidates`
      : `SELECT rowid AS n, 0 AS rank FROM message_texts ${matches} AND rowid < coalesce(:n, 9e15)
         ORDER BY rowid DESC LIMIT :candidates`;
    const asker = askerOf(request, person);
    const best = await engine.searches.run(asker, async (lookUp) => {
      const terms = await termsOf(lookUp, words);
      const [{ mayRead } = { mayRead: 0 }] = await lookUp<{ mayRead: number }>(
        `SELECT count(*) AS mayRead FROM (
           SELECT 1 FROM messages WHERE channel_id IN (${readable}) LIMIT ${fewMessages + 1})`,
        { me: person.id },
      );
      const pick = (candidates: number) =>
        lookUp<{ n: number; rank: number }>(
          `SELECT best.* FROM (${hits}) best CROSS JOIN messages m ON m.n = best.n
           WHERE m.channel_id IN (${readable}) AND (:author IS NULL OR m.author_type = :author) AND ${canBeReached("m")}
           ORDER BY rank, best.n DESC LIMIT :count`,
          {
            me: person.id,
            terms,
            channel: wanted.channel ?? null,
            writers,
            readsFew: mayRead <= fewMessages ? 1 : 0,
            author: wanted.author_type ?? null,
            rank,
            n,
            candidates,
            count: wanted.limit + 1,
          },
        );
      const first = await pick(usualCandidates);
      return first.length > wanted.limit || mayRead <= usualCandidates ? first : pick(-1);
    });
    const page = best.slice(0, wanted.limit);
    // Rights may have changed since the search began.
    const texts = engine.store.all<Hit>(
      `SELECT m.*, c.slug, c.type, coalesce(u.name, c.name) AS channel_name
       FROM messages m JOIN channels c ON c.id = m.channel_id
       LEFT JOIN members peer ON c.type = 'dm' AND peer.channel_id = c.id AND peer.member_id <> :me
       LEFT JOIN users u ON u.id = peer.member_id
       WHERE m.n IN (SELECT value FROM json_each(:page)) AND c.id IN (${readable})`,
      { me: person.id, page: JSON.stringify(page.map((hit) => hit.n)) },
    );
    const textOf = new Map(texts.map((hit) => [hit.n, hit]));
    const found = page.flatMap(({ n, rank }) => {
      const text = textOf.get(n);
      return text ? { ...text, rank } : [];
    });
    const foldedWords = words.map(folded);
    const last = best.length > page.length ? page.at(-1) : undefined;
    return {
      results: await showEach(engine, asker, found, (hit) => ({
        sourceType: "message",
        messageId: hit.id,
        channelId: hit.channel_id,
        channelSlug: hit.slug,
        channelName: hit.channel_name,
        channelType: hit.type,
        threadRootId: hit.parent_id,
        createdAt: hit.created_at,
        rank: hit.rank,
        snippet: excerpt(snippetOf(hit.content, foldedWords), 400),
        authorId: hit.author_id,
        authorName: hit.author_name,
        authorType: hit.author_type,
        permalink: `qor://channel/${hit.slug}/message/${hit.id}`,
        deepLink: `qor://channel/${hit.slug}/message/${hit.id}`,
      })),
      nextCursor: last ? writeCursor([last.rank, last.n]) : null,
    };
  });
}
