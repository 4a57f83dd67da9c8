import { z } from "zod";
import type { Api } from "../core/api";
import { notFound } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { readableChannel } from "./channel-access";
import { canBeReached, messageById } from "./messages";

interface ReadRow {
  slug: string;
  unread: number;
  marked_message_id: string | null;
  marked_at: string;
}

/** After months away nobody needs the exact number, and counting on would take seconds. */
const mostCounted = 1000;
/** Thousands may not count, such as the replies to a message that was deleted. */
const mostLookedAt = 5000;

export function registerReadState(api: Api, engine: Engine): void {
  const { store, channels, hub } = engine;

  const ownChannel = (person: Person, slug: string) => {
    const channel = readableChannel(engine, person, slug);
    if (!channels.member(channel.id, person.id)) throw notFound("membership");
    return channel;
  };

  // Counts what the client counts live: messages by others, replies too, no system lines.
  api.user("GET /api/channels/me/channel-unreads", ({ person }) => {
    const rows = store.all<ReadRow>(
      `SELECT c.slug, (SELECT id FROM messages WHERE id = m.marked_message_id) AS marked_message_id, m.marked_at,
         (SELECT count(*) FROM (
            SELECT 1 FROM (
              SELECT author_id, author_type, parent_id, broadcast FROM messages WHERE channel_id = c.id AND created_at > m.last_read_at
              ORDER BY created_at DESC LIMIT ${mostLookedAt}) x
            WHERE x.author_id <> m.member_id AND x.author_type <> 'system' AND ${canBeReached("x")}
            LIMIT ${mostCounted})) AS unread
       FROM members m JOIN channels c ON c.id = m.channel_id WHERE m.member_id = ? AND c.status = 'active'`,
      person.id,
    );
    const marked = rows.filter((row) => row.marked_message_id !== null);
    return {
      unreads: Object.fromEntries(rows.map(({ slug, unread }) => [slug, unread])),
      markedUnread: Object.fromEntries(
        marked.map((row) => [row.slug, { messageId: row.marked_message_id, markedAt: row.marked_at }]),
      ),
    };
  });

  api.user("PUT /api/channels/:slug/read-state", ({ person, params, body }) => {
    const channel = ownChannel(person, params.slug);
    const { markedUnreadFromMessageId: id } = body({ markedUnreadFromMessageId: z.string() });
    if (messageById(store, id)?.channel_id !== channel.id) throw notFound("message");
    store.run(
      "UPDATE members SET marked_message_id = ?, marked_at = ? WHERE channel_id = ? AND member_id = ?",
      id,
      new Date().toISOString(),
      channel.id,
      person.id,
    );
    return {};
  });

  api.user("POST /api/channels/:slug/activity/mark-read", ({ person, params }) => {
    const channel = ownChannel(person, params.slug);
    // Up to what stands there, whatever the clock says: it may be set back before the next message comes.
    const newest = store.get<{ at: string | null }>(
      `SELECT max(at) AS at FROM (SELECT last_message_at AS at FROM channels WHERE id = :id
         UNION ALL SELECT max(created_at) FROM activities WHERE channel_id = :id)`,
      { id: channel.id },
    );
    const lastReadAt = newest?.at ?? new Date().toISOString();
    const before = channels.member(channel.id, person.id)?.last_read_at ?? "";
    store.run(
      "UPDATE members SET last_read_at = ?, marked_message_id = NULL, marked_at = NULL WHERE channel_id = ? AND member_id = ?",
      lastReadAt,
      channel.id,
      person.id,
    );
    // Pages mark a channel at every look; the others care only when something new was read.
    if (channel.last_message_at && before < channel.last_message_at)
      hub.tell(
        channel.id,
        { type: "read_marker", userId: person.id, userName: person.name, lastReadAt },
        ({ userId }) => userId !== person.id,
      );
    return {};
  });

  api.user("GET /api/channels/:slug/read-markers", ({ person, params }) => ({
    markers: channels
      .members(readableChannel(engine, person, params.slug).id)
      .filter(({ member_type }) => member_type === "user")
      .map(({ member_id, name, last_read_at }) => ({ userId: member_id, userName: name, lastReadAt: last_read_at })),
  }));
}
