/*
 * Registers the HTTP routes by which a signed-in person reads a channel's messages, follows
 * threads, and pins or bookmarks messages. A request's slug usually becomes a channel first,
 * through readableChannel or, for changes to pins, joinedChannel. A message id from the address is
 * then mostly checked against that channel by messageIn, before helpers from messages.ts or SQL do
 * the work. Pins are shared and announced through the hub, while follows and bookmarks belong to
 * one person.
 */
import { z } from "zod";
import { bookmark, removeBookmark } from "../account/saved-items";
import type { Api } from "../core/api";
import { limit } from "../core/paging";
import { notFound } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { logActivity } from "./activity-log";
import { joinedChannel, readableChannel } from "./channel-access";
import {
  canBeReached,
  excerpt,
  latestMessages,
  type Message,
  messageById,
  messageRows,
  messagesAround,
  metadataOf,
  repliesOf,
} from "./messages";

/**
 * Row shape shared by two queries: the pins list selects pinned_by_name, the bookmarks list
 * bookmarked_at, so each may read only its own one.
 */
interface Listed extends Message {
  pinned_by_name: string;
  bookmarked_at: string;
}

/** What such a list holds together. It stands there whole, except where somebody put some dozens of the longest texts into it. */
const longestList = 2_000_000;

export function registerMessages(api: Api, engine: Engine): void {
  const { store } = engine;

  // The right to read was checked for the channel alone. Without this comparison, the slug of a
  // readable channel would open messages of any other; a foreign id is answered just like an
  // unknown one.
  const messageIn = (channelId: string, id: string): Message => {
    const message = messageById(store, id);
    if (message?.channel_id !== channelId) throw notFound("message");
    return message;
  };

  api.user("GET /api/channels/:slug/messages", ({ person, params, query }) => {
    const channel = readableChannel(engine, person, params.slug);
    const {
      limit: count,
      sort,
      parentId,
      around,
    } = query({
      limit: limit(100, 100),
      sort: z.string().optional(),
      parentId: z.string().optional(),
      around: z.string().optional(),
    });
    const rootId = parentId && messageIn(channel.id, parentId).id;
    // A function, so that this query is spared when `around` is given.
    const newest = () => (rootId ? repliesOf(store, rootId, count) : latestMessages(store, channel.id, count));
    // With limit=4, two messages come before the wanted one, then itself and one later. A thread's
    // reply that was not broadcast needs parentId too, else the main list around its time comes
    // back without it.
    const found = around ? messagesAround(store, messageIn(channel.id, around), count, rootId) : newest();
    return {
      messages: messageRows(store, sort === "desc" ? found.reverse() : found, person.id),
      capabilities: { threadBroadcast: true },
    };
  });

  api.user("GET /api/channels/:slug/messages/:id", ({ person, params }) => {
    const channel = readableChannel(engine, person, params.slug);
    return { message: messageRows(store, [messageIn(channel.id, params.id)], person.id)[0] };
  });

  const thread = (person: Person, slug: string, id: string) => messageIn(readableChannel(engine, person, slug).id, id);
  api.user("GET /api/channels/:slug/threads/:id/follow", ({ person, params }) => {
    const root = thread(person, params.slug, params.id);
    const row = store.get<{ following: number }>(
      "SELECT following FROM thread_follows WHERE root_id = ? AND user_id = ?",
      root.id,
      person.id,
    );
    // Its author follows it before the first reply has come.
    return { following: row ? row.following === 1 : root.author_id === person.id };
  });
  api.user("PUT /api/channels/:slug/threads/:id/follow", ({ person, params, body }) => {
    const { following } = body({ following: z.boolean() });
    const { id } = thread(person, params.slug, params.id);
    // Unfollowing stores 0 instead of deleting the row. Without a row, the GET route would count
    // the thread's author as following again.
    store.run("INSERT OR REPLACE INTO thread_follows VALUES (?, ?, ?)", id, person.id, following ? 1 : 0);
    return { following };
  });

  const tellOfPin = (channelId: string, messageId: string, isPinned: boolean) =>
    engine.hub.publish(channelId, { type: "pins_changed", messageId, isPinned });

  api.user("POST /api/channels/:slug/messages/:id/pin", ({ person, params }) => {
    const channel = joinedChannel(engine, person, params.slug);
    const message = messageIn(channel.id, params.id);
    store.write(() => {
      const now = new Date().toISOString();
      // The count of changed rows is 0 when the pin exists already. Then nothing is logged or
      // announced, and the first person's name stays on it.
      if (!store.run("INSERT OR IGNORE INTO pins VALUES (?, ?, ?, ?)", message.id, channel.id, person.name, now))
        return;
      // editMessage later rewrites this summary, finding the entry by the message's id and the
      // type message_pinned.
      logActivity(engine, channel, {
        type: "message_pinned",
        actor: { id: person.id, type: "user", name: person.name },
        summary: excerpt(message.content),
        message,
      });
      tellOfPin(channel.id, message.id, true);
    });
    return {};
  });
  api.user("DELETE /api/channels/:slug/messages/:id/pin", ({ person, params }) => {
    const channel = joinedChannel(engine, person, params.slug);
    store.write(() => {
      // No messageIn here: the channel in the WHERE clause keeps pins of other channels out of
      // reach. An id without a pin here changes nothing, tells nobody and still gets an empty
      // answer.
      if (store.run("DELETE FROM pins WHERE message_id = ? AND channel_id = ?", params.id, channel.id))
        tellOfPin(channel.id, params.id, false);
    });
    return {};
  });
  // The inner query adds up bytes from the newest pin down, and the outer one keeps rows while the
  // sum fits. Texts of 1,200,000, 700,000 and 300,000 bytes sum to 1,900,000 after two, so the
  // third is left out. Without coalesce, a message lacking metadata would add nothing to the sum.
  api.user("GET /api/channels/:slug/pins", ({ person, params }) => ({
    pins: store
      .all<Listed>(
        `SELECT m.*, best.pinned_by_name FROM (
           SELECT p.*, sum(octet_length(m.content) + coalesce(octet_length(m.metadata), 0)) OVER (ORDER BY p.pinned_at DESC, m.n) AS size
           FROM pins p JOIN messages m ON m.id = p.message_id
           WHERE p.channel_id = ? AND ${canBeReached("m")}
         ) best JOIN messages m ON m.id = best.message_id
         WHERE best.size <= ${longestList} ORDER BY best.pinned_at DESC`,
        readableChannel(engine, person, params.slug).id,
      )
      .map((message) => ({
        id: message.id,
        content: message.content,
        metadata: metadataOf(message),
        author_name: message.author_name,
        author_type: message.author_type,
        created_at: message.created_at,
        pinned_by_name: message.pinned_by_name,
      })),
  }));

  api.user("POST /api/channels/:slug/messages/:id/bookmark", ({ person, params }) => {
    const message = messageIn(readableChannel(engine, person, params.slug).id, params.id);
    bookmark(engine, person, message.id);
    return {};
  });
  api.user("DELETE /api/channels/:slug/messages/:id/bookmark", ({ person, params }) => {
    // The slug goes unused: the person and the message's id are enough to name a bookmark.
    removeBookmark(engine, person, params.id);
    return {};
  });
  // Cut to size like the pins, but only the reader's own. Replies whose root was deleted stay
  // listed here, as canBeReached is not asked.
  api.user("GET /api/channels/:slug/bookmarks", ({ person, params }) => ({
    bookmarks: store
      .all<Listed>(
        `SELECT m.*, best.bookmarked_at FROM (
           SELECT b.*, sum(octet_length(m.content) + coalesce(octet_length(m.metadata), 0)) OVER (ORDER BY b.bookmarked_at DESC, m.n) AS size
           FROM bookmarks b JOIN messages m ON m.id = b.message_id WHERE b.user_id = ? AND m.channel_id = ?
         ) best JOIN messages m ON m.id = best.message_id
         WHERE best.size <= ${longestList} ORDER BY best.bookmarked_at DESC`,
        person.id,
        readableChannel(engine, person, params.slug).id,
      )
      .map(({ id, content, author_name, author_type, created_at, bookmarked_at }) => ({
        id,
        content,
        author_name,
        author_type,
        created_at,
        bookmarked_at,
      })),
  }));
}
