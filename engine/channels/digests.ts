/*
 * Sums up what was said in a channel during the last hours, stores the result as a record and
 * publishes it to the channel; a route lists the newest ones. A stored digest holds counts and the
 * ids of messages, but not their words. Those are filled in each time a digest is shown, for the
 * frame as well as for the route, so a message that can't be reached any more drops out of older
 * digests too. Several limits keep the work bounded however much was written.
 */
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { limit } from "../core/paging";
import { recordsOf } from "../core/records";
import type { Store } from "../core/store";
import type { Engine } from "../engine";
import { readableChannel } from "./channel-access";
import type { Channel } from "./channels";
import { canBeReached, excerpt, type Message } from "./messages";

interface Digest {
  id: string;
  digest_type: string;
  period_start: string;
  period_end: string;
  summary: string;
  message_count: number;
  active_users: number;
  tasks_completed: number;
  tasks_created: number;
  /** These three are JSON texts of lists. */
  highlights: string;
  decisions: string;
  topics: string;
}

/** What a digest quotes, by the messages' ids: their words are read from there, so that none outlive a deletion. */
interface Quoting {
  /**
   * The message with the most replies and reactions or, when none has any, the newest one. It is
   * missing when nothing was said.
   */
  first?: string | undefined;
  highlights: string[];
  decisions: string[];
  topics?: Topic[];
}

interface Topic {
  word: string;
  count: number;
  /** The last ones that hold the word. */
  messages: string[];
}

/** Those from before hold their words themselves. */
type Kept = Digest & { quotes?: Quoting };

const digests = (store: Store) => recordsOf<Kept>(store, "digest");

/** Older ones can't be looked at any more. */
const mostKept = 100;

/**
 * Only words of four letters or more need to stand here, since wordsIn finds no shorter ones.
 */
const fillers = new Set(
  `about after again also because before being could every first from have here into just like more much need only other
   over same should some still than that their them then there these they thing this those through today tomorrow until
   very want were what when where which while will with without would your yesterday before`.split(/\s+/),
);

/** How many messages are read, and how far: enough to know what they are about, and no busy week holds the engine up. */
const mostRead = 5000;
const longestRead = 2000;

interface Read extends Pick<Message, "id" | "author_name" | "content"> {
  /** Replies and reactions. */
  weight: number;
}

/** A topic stays as long as one of these still holds its word. */
const mostOfTopic = 5;

/**
 * A set, so that a word counts once for each message, however often it is repeated there. “The
 * frost hit row 12, frost again” gives frost and again. Without a match the set is empty.
 */
const wordsIn = (content: string) =>
  new Set(
    excerpt(content, longestRead)
      .toLowerCase()
      .match(/\p{L}{4,}/gu),
  );

/** Thousands of usual messages, or hundreds of long ones: to count their words is the most work of a digest. */
const mostCounted = 500_000;

/** Words that come up in several messages. */
function topicsOf(newestFirst: Read[]): Topic[] {
  // From a word to the messages that hold it. They are read from the newest on, so the first ids
  // of a list are the latest ones, which is what the slice to mostOfTopic relies on.
  const holders = new Map<string, string[]>();
  let letters = 0;
  for (const { id, content } of newestFirst) {
    letters += content.length;
    // The message that crosses the limit is left out. At 2000 letters each, 250 messages are
    // counted and the 251st ends the loop.
    if (letters > mostCounted) break;
    for (const word of wordsIn(content)) {
      const known = holders.get(word);
      if (known) known.push(id);
      else if (!fillers.has(word)) holders.set(word, [id]);
    }
  }
  // Words found in the most messages come first, and equal ones by alphabet, so the same messages
  // give the same eight. The count is of all messages found, though only five ids are kept.
  return [...holders]
    .filter(([, ids]) => ids.length > 1)
    .sort(([one, a], [other, b]) => b.length - a.length || one.localeCompare(other))
    .slice(0, 8)
    .map(([word, ids]) => ({ word, count: ids.length, messages: ids.slice(0, mostOfTopic) }));
}

const plural = (count: number, word: string) => `${count} ${word}${count === 1 ? "" : "s"}`;

/**
 * Takes the quotes out of what is returned, so clients get texts and no list of ids.
 */
function withQuotes(store: Store, { quotes, ...digest }: Kept): Digest {
  if (!quotes) return digest;
  // An empty list stands for a message that can't be reached, so flatMap drops it without leaving
  // a gap.
  const find = (id: string) =>
    store.get<Pick<Message, "author_name" | "content">>(
      `SELECT author_name, substr(content, 1, ${longestRead}) AS content FROM messages m WHERE id = ? AND ${canBeReached("m")}`,
      id,
    ) ?? [];
  const tell = (ids: string[]) =>
    JSON.stringify(ids.flatMap(find).map(({ author_name, content }) => `${author_name}: ${excerpt(content, 160)}`));
  const [first] = [quotes.first ?? []].flat().flatMap(find);
  // Looks at the words as they are now: a topic also goes when its messages were edited and none
  // of those kept holds the word.
  const isSaid = ({ word, messages }: Topic) =>
    messages.some((id) => [find(id)].flat().some(({ content }) => wordsIn(content).has(word)));
  return {
    ...digest,
    summary: digest.summary + (first ? ` Most talked about: “${excerpt(first.content, 120)}”` : ""),
    highlights: tell(quotes.highlights),
    decisions: tell(quotes.decisions),
    topics: quotes.topics
      ? JSON.stringify(quotes.topics.filter(isSaid).map(({ word, count }) => ({ word, count })))
      : digest.topics,
  };
}

/** Sums up the last hours of a channel, and tells the channel; also when nothing was said. */
export function makeDigest(engine: Engine, channel: Channel, hours: number): void {
  const { store, hub } = engine;
  const end = new Date();
  const start = new Date(end.getTime() - hours * 60 * 60 * 1000).toISOString();
  // Shared by both queries, so that the count and the messages read follow the same rules. Its two
  // places are filled by the channel's id and the start, in this order.
  const said = `FROM messages m WHERE channel_id = ? AND created_at >= ? AND author_type <> 'system' AND ${canBeReached("m")}`;
  // Counts everything, also beyond the messages that are read below. What agents write counts as
  // messages but not as people, because count(DISTINCT) passes over NULL.
  const all = store.get<{ messages: number; people: number }>(
    `SELECT count(*) AS messages, count(DISTINCT iif(author_type = 'user', author_id, NULL)) AS people ${said}`,
    channel.id,
    start,
  ) ?? { messages: 0, people: 0 };
  // The limit has to take the newest, so they are read backwards and then turned round. From here
  // on the last one is the newest, on which the choice of first and of the last five decisions
  // depends.
  const messages = store
    .all<Read>(
      `SELECT id, author_name, substr(content, 1, ${longestRead}) AS content,
         (SELECT count(*) FROM messages r WHERE r.parent_id = m.id)
         + (SELECT count(*) FROM reactions r WHERE r.message_id = m.id) AS weight
       ${said} ORDER BY created_at DESC LIMIT ${mostRead}`,
      channel.id,
      start,
    )
    .reverse();
  const highlights = messages
    .filter(({ weight }) => weight > 0)
    .sort((one, other) => other.weight - one.weight)
    .slice(0, 5);
  const decisions = messages.filter(({ content }) =>
    /\b(decided|agreed|decision|we will|let’s|approved)\b/i.test(content),
  );
  const first = highlights[0] ?? messages.at(-1);
  // Each comparison gives 1 or 0, so the sums are counts; over no rows a sum is NULL, hence the
  // coalesce.
  const tasks = store.get<{ created: number; completed: number }>(
    `SELECT coalesce(sum(activity_type = 'task_created'), 0) AS created,
       coalesce(sum(activity_type = 'task_completed'), 0) AS completed
     FROM activities WHERE channel_id = ? AND created_at >= ?`,
    channel.id,
    start,
  );
  const idsOf = (some: Read[]) => some.map(({ id }) => id);
  // 24 hours make a daily digest, 168 a weekly one, and exactly 48 still a daily one. The empty
  // lists are filled by withQuotes.
  const digest: Kept = {
    id: newId("dig"),
    digest_type: hours > 48 ? "weekly" : "daily",
    period_start: start,
    period_end: end.toISOString(),
    summary: first
      ? `${plural(all.messages, "message")} from ${plural(all.people, "person").replace("persons", "people")}.`
      : "Nothing was said in this time.",
    message_count: all.messages,
    active_users: all.people,
    tasks_completed: tasks?.completed ?? 0,
    tasks_created: tasks?.created ?? 0,
    highlights: "[]",
    decisions: "[]",
    topics: "[]",
    quotes: {
      first: first?.id,
      highlights: idsOf(highlights),
      decisions: idsOf(decisions.slice(-5)),
      topics: topicsOf(messages.toReversed()),
    },
  };
  // The new digest is stored before the old ones are cut, so it is among those that count towards
  // mostKept.
  store.write(() => {
    digests(store).put(channel.id, digest);
    digests(store).keepNewest(channel.id, mostKept);
    hub.publish(channel.id, { type: "digest_generated", digest: withQuotes(store, digest) });
  });
}

export function registerDigests(api: Api, engine: Engine): void {
  api.user("GET /api/channels/:slug/digests", ({ person, params, query }) => {
    const channel = readableChannel(engine, person, params.slug);
    const newest = digests(engine.store).newest(channel.id, query({ limit: limit(10, mostKept) }).limit);
    return { digests: newest.map((digest) => withQuotes(engine.store, digest)) };
  });
}
