import type { Store } from "../core/store";

export interface Message {
  n: number;
  id: string;
  channel_id: string;
  author_id: string;
  author_type: "user" | "agent" | "system";
  author_name: string;
  content: string;
  /** JSON text of [{id, slug}]. */
  mentions: string;
  created_at: string;
  parent_id: string | null;
  broadcast: number;
  metadata: string | null;
  edited_at: string | null;
}

export interface Mention {
  id: string;
  slug: string;
}

/** Stands for all members: their own ids would be thousands in each message, and in all that tells of it. */
export const everybody: Mention = { id: "everybody", slug: "everyone" };

export interface Reaction {
  emoji: string;
  count: number;
  users: string[];
}

export interface MessageFile {
  message_id: string;
  id: string;
  file_name: string;
  file_type: string;
  file_size: number;
  width: number | null;
  height: number | null;
}

/** Leaves out the replies of a deleted message: nothing leads to them any more. `m` is the name of the messages. */
export const canBeReached = (m: string): string =>
  `(${m}.parent_id IS NULL OR ${m}.broadcast = 1 OR EXISTS (SELECT 1 FROM messages r WHERE r.id = ${m}.parent_id))`;

export function messageById(store: Store, id: string): Message | undefined {
  return store.get<Message>("SELECT * FROM messages WHERE id = ?", id);
}

/** The newest messages of a channel's main list, oldest first. */
export function latestMessages(store: Store, channelId: string, count: number): Message[] {
  return store
    .all<Message>(
      `SELECT * FROM messages WHERE channel_id = ? AND (parent_id IS NULL OR broadcast = 1)
       ORDER BY created_at DESC, n DESC LIMIT ?`,
      channelId,
      count,
    )
    .reverse();
}

/**
 * The main list, or that of a thread, around a message, oldest first: half of it stands before the message, which is the first
 * of the rest.
 */
export function messagesAround(
  store: Store,
  { channel_id, created_at, n }: Message,
  count: number,
  rootId?: string,
): Message[] {
  const before = Math.floor(count / 2);
  const list = rootId
    ? "SELECT * FROM messages WHERE parent_id = ?"
    : "SELECT * FROM messages WHERE channel_id = ? AND (parent_id IS NULL OR broadcast = 1)";
  const place = rootId ?? channel_id;
  return [
    ...store
      .all<Message>(
        `${list} AND (created_at, n) < (?, ?) ORDER BY created_at DESC, n DESC LIMIT ?`,
        place,
        created_at,
        n,
        before,
      )
      .reverse(),
    ...store.all<Message>(
      `${list} AND (created_at, n) >= (?, ?) ORDER BY created_at, n LIMIT ?`,
      place,
      created_at,
      n,
      count - before,
    ),
  ];
}

/** The newest replies of a thread, oldest first: the pages ask for one page only, and the end of a talk matters most. */
export function repliesOf(store: Store, rootId: string, count: number): Message[] {
  return store
    .all<Message>("SELECT * FROM messages WHERE parent_id = ? ORDER BY created_at DESC, n DESC LIMIT ?", rootId, count)
    .reverse();
}

/** In the order in which each emoji was first given. */
export function reactionsOf(store: Store, messageIds: string[]): Map<string, Reaction[]> {
  const found = new Map<string, Reaction[]>();
  for (const row of store.all<{ message_id: string; emoji: string; user_id: string }>(
    `SELECT message_id, emoji, user_id FROM reactions WHERE message_id IN (SELECT value FROM json_each(?))
     ORDER BY created_at, user_id`,
    JSON.stringify(messageIds),
  )) {
    const reactions = found.get(row.message_id) ?? [];
    found.set(row.message_id, reactions);
    const known = reactions.find(({ emoji }) => emoji === row.emoji);
    if (known) known.count = known.users.push(row.user_id);
    else reactions.push({ emoji: row.emoji, count: 1, users: [row.user_id] });
  }
  return found;
}

export function filesOf(store: Store, messageIds: string[]): MessageFile[] {
  return store.all<MessageFile>(
    `SELECT f.message_id, a.id, a.file_name, a.file_type, a.file_size, a.width, a.height
     FROM message_files f JOIN attachments a ON a.id = f.attachment_id
     WHERE f.message_id IN (SELECT value FROM json_each(?)) ORDER BY f.position`,
    JSON.stringify(messageIds),
  );
}

interface Thread {
  replyCount: number;
  lastReplyAt: string | null;
  /** Names, in order of first reply. */
  replyAuthors: string[];
}

/** What the main list tells of the replies to each of these messages. */
export function threadsOf(store: Store, messageIds: string[]): (id: string) => Thread {
  const byAuthor = store.all<{ parent_id: string; author_name: string; replies: number; last_at: string }>(
    `SELECT parent_id, author_name, count(*) AS replies, max(created_at) AS last_at FROM messages
     WHERE parent_id IN (SELECT value FROM json_each(?)) GROUP BY parent_id, author_name ORDER BY min(created_at)`,
    JSON.stringify(messageIds),
  );
  return (id) => {
    const thread = byAuthor.filter(({ parent_id }) => parent_id === id);
    return {
      replyCount: thread.reduce((sum, { replies }) => sum + replies, 0),
      lastReplyAt:
        thread
          .map(({ last_at }) => last_at)
          .sort()
          .at(-1) ?? null,
      replyAuthors: thread.map(({ author_name }) => author_name),
    };
  };
}

/** Messages with all that the pages show a person of them. */
export function messageRows(store: Store, messages: Message[], personId: string) {
  const ids = messages.map(({ id }) => id);
  const known = (sql: string, ...values: string[]) =>
    new Set(store.all<{ message_id: string }>(sql, JSON.stringify(ids), ...values).map((row) => row.message_id));
  const reactions = reactionsOf(store, ids);
  const files = new Map<string, Omit<MessageFile, "message_id">[]>(ids.map((id) => [id, []]));
  for (const { message_id, ...file } of filesOf(store, ids)) files.get(message_id)?.push(file);
  const pinned = known("SELECT message_id FROM pins WHERE message_id IN (SELECT value FROM json_each(?))");
  const saved = known(
    "SELECT message_id FROM bookmarks WHERE message_id IN (SELECT value FROM json_each(?)) AND user_id = ?",
    personId,
  );
  const threadOf = threadsOf(store, ids);
  // Their own pages know by it which of the messages that wait there this one is.
  const sentAs = new Map(
    store
      .all<{ id: string; key: string }>(
        `SELECT made AS id, key FROM request_keys
         WHERE made IN (SELECT value FROM json_each(?)) AND caller = ? AND path = 'socket'`,
        JSON.stringify(ids),
        personId,
      )
      .map(({ id, key }) => [id, key]),
  );
  // Whoever joined later was not among everybody.
  const ownSlugs = new Map(
    store
      .all<{ id: string; slug: string }>(
        // In this order: the other way round it would go through all messages of the person's channels.
        `SELECT e.id, u.slug FROM messages e
         CROSS JOIN members m ON m.channel_id = e.channel_id AND m.joined_at <= e.created_at
         CROSS JOIN users u ON u.id = m.member_id
         WHERE e.id IN (SELECT value FROM json_each(?)) AND u.id = ?`,
        JSON.stringify(ids),
        personId,
      )
      .map(({ id, slug }) => [id, slug]),
  );
  const slugsIn = (message: Message) =>
    mentionedIn(message).flatMap(({ id, slug }) => (id === everybody.id ? (ownSlugs.get(message.id) ?? []) : slug));
  return messages.map((message) => {
    const thread = threadOf(message.id);
    return {
      id: message.id,
      client_request_id: sentAs.get(message.id),
      author_id: message.author_id,
      author_type: message.author_type,
      author_name: message.author_name,
      content: message.content,
      mentions: JSON.stringify(slugsIn(message).map((slug) => ({ slug }))),
      created_at: message.created_at,
      parent_id: message.parent_id,
      broadcast: message.broadcast === 1,
      reply_count: thread.replyCount,
      last_reply_at: thread.lastReplyAt,
      reply_authors: thread.replyAuthors.map((name) => name.replaceAll("|", " ")).join("|"),
      is_pinned: pinned.has(message.id),
      is_bookmarked: saved.has(message.id),
      edited_at: message.edited_at,
      attachments: files.get(message.id) ?? [],
      reactions: reactions.get(message.id) ?? [],
      metadata: metadataOf(message),
    };
  });
}

export const metadataOf = (message: Pick<Message, "metadata">): Record<string, unknown> | null =>
  message.metadata ? JSON.parse(message.metadata) : null;

export const mentionedIn = (message: Pick<Message, "mentions">): Mention[] => JSON.parse(message.mentions);

const blockEnd = "[/block]";

/** Leaves out the blocks that pages draw from a text. */
function withoutBlocks(content: string): string {
  const pieces = content.split(blockEnd);
  const rest = pieces.pop() ?? "";
  const before = pieces.map((piece) => {
    const start = piece.indexOf("[block:");
    return start < 0 ? piece + blockEnd : piece.slice(0, start);
  });
  return [...before, rest].join(" ");
}

/**
 * A message in one plain line, for lists that only hint at it. No pattern here may read the same stretch again from each
 * of many beginnings: a message of nothing but brackets would stop the engine for seconds.
 */
export function excerpt(content: string, length = 200): string {
  const plain = withoutBlocks(content)
    .replace(/\[attachment:[\w-]+\]/g, " ")
    .replace(/\[([^[\]]*)\]\((?:[^()]|\([^()]*\))*\)/g, "$1")
    .replace(/```\w*/g, " ")
    // List marks, and the line between the head and the rows of a table.
    .replace(/^[ \t]*([-*#>]+ |\|[-:| \t]+\|$)/gm, " ")
    .replace(/[*`]+/g, "")
    .replace(/[\s|]+/g, " ")
    .trim();
  return plain.length > length ? `${plain.slice(0, length - 1).trimEnd()}…` : plain;
}
