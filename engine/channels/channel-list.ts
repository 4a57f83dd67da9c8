/*
 * Reads channels from the store joined with one person's membership, and for direct messages with
 * the other member. Callers supply a condition over the aliases `c` and `m`; each row then becomes
 * the record that clients receive. Deleted channels are left out whatever the condition says.
 */
import type { Store } from "../core/store";
import type { Channel } from "./channels";

interface Row extends Channel {
  is_member: number;
  member_count: number;
  /**
   * The three peer fields are null outside direct messages, as the join demands `c.type = 'dm'`.
   */
  peer_id: string | null;
  peer_name: string | null;
  peer_avatar: string | null;
}

/** Channels as one person sees them: whether they belong to them, and whom a direct message is with. */
export function listChannels(
  store: Store,
  personId: string,
  where: string,
  { order = "c.created_at, c.id", values = {} }: { order?: string; values?: Record<string, string | number> } = {},
) {
  // `where` and `order` go into the SQL as text, so what a request sends belongs in `values`.
  return store
    .all<Row>(
      `SELECT c.*, m.member_id IS NOT NULL AS is_member,
         (SELECT count(*) FROM members x WHERE x.channel_id = c.id) AS member_count,
         u.id AS peer_id, u.name AS peer_name, u.avatar_url AS peer_avatar
       FROM channels c
       LEFT JOIN members m ON m.channel_id = c.id AND m.member_id = :me
       LEFT JOIN members p ON c.type = 'dm' AND p.channel_id = c.id AND p.member_id <> :me
       LEFT JOIN users u ON u.id = p.member_id
       WHERE c.status <> 'deleted' AND (${where}) ORDER BY ${order}`,
      { me: personId, ...values },
    )
    .map(recordOf);
}

export type ChannelRecord = ReturnType<typeof recordOf>;

/**
 * A direct message goes by its peer's name, and by its own when no peer is found.
 */
const recordOf = (row: Row) => ({
  id: row.id,
  slug: row.slug,
  name: row.peer_name ?? row.name,
  type: row.type,
  description: row.description,
  is_private: row.is_private === 1,
  // A number: the pages take only 0 for "not a member".
  is_member: row.is_member,
  member_count: row.member_count,
  message_count: row.message_count,
  status: row.status,
  created_at: row.created_at,
  ...(row.type === "dm" && {
    peer_id: row.peer_id,
    peer_name: row.peer_name,
    peer_avatar: row.peer_avatar,
    last_message_at: row.last_message_at,
  }),
});

/**
 * Undefined for a deleted or unknown id. Membership is reported, not demanded: the caller checks
 * access.
 */
export function channelFor(store: Store, personId: string, channelId: string): ChannelRecord | undefined {
  return listChannels(store, personId, "c.id = :id", { values: { id: channelId } })[0];
}
