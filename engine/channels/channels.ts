/*
 * Keeps channels and their members in the store's tables, and makes rows out of names, slugs and
 * the pairs of direct messages. What is created is read back, so callers get the row with the
 * columns that the database fills in itself. Lookups by id or slug leave out channels whose status
 * is 'deleted', as their rows stay until the contents are cleared. A direct message is a channel
 * like the others, found again by a key that is the same from both sides.
 */
import { newId, slugOf } from "../core/ids";
import type { Store } from "../core/store";

export interface Channel {
  id: string;
  slug: string;
  name: string;
  type: "channel" | "dm" | "task_room";
  description: string;
  is_private: number;
  /** A deleted one is gone for everybody; what was written there follows bit by bit. */
  status: "active" | "archived" | "deleted";
  created_by: string | null;
  created_at: string;
  last_message_at: string | null;
  /** Number of the newest frame that was sent to this channel's sockets. */
  head: number;
  repository: string | null;
  message_count: number;
}

export interface Member {
  member_id: string;
  member_type: "user" | "agent";
  name: string;
  slug: string;
  role: "admin" | "member" | "guest";
  listen_mode: "mention" | "always" | "orchestrator";
  email: string | null;
  joined_at: string;
  last_read_at: string;
}

export interface NewChannel {
  id?: string;
  slug?: string;
  name: string;
  type?: Channel["type"];
  description?: string;
  isPrivate?: boolean;
  createdBy?: string | null;
  createdAt?: string;
}

export interface NewMember {
  id: string;
  type: Member["member_type"];
  role?: Member["role"];
  listenMode?: Member["listen_mode"];
  joinedAt?: string;
}

/** Paths where a channel's slug could stand. */
const takenSlugs = new Set(["me", "discover", "unfurl", "attachment", "webhook"]);

/**
 * Sorted, so that it does not matter who writes first: the ids b and a give “a b”, just as a and b
 * do.
 */
const pairOf = (one: string, other: string): string => [one, other].sort().join(" ");

export class Channels {
  constructor(private readonly store: Store) {}

  byId(id: string): Channel | undefined {
    return this.store.get<Channel>("SELECT * FROM channels WHERE id = ? AND status <> 'deleted'", id);
  }

  bySlug(slug: string): Channel | undefined {
    return this.store.get<Channel>("SELECT * FROM channels WHERE slug = ? AND status <> 'deleted'", slug);
  }

  /**
   * A slug that is passed in is stored as it stands; freeSlug looks for one only when it is
   * missing. Without further details the channel is public, has no description and was created
   * now.
   */
  create(channel: NewChannel): Channel {
    const id = channel.id ?? newId("ch");
    this.store.run(
      `INSERT INTO channels (id, slug, name, type, description, is_private, status, created_by, created_at)
       VALUES (?, ?, ?, ?, ?, ?, 'active', ?, ?)`,
      id,
      channel.slug ?? this.freeSlug(channel.name),
      channel.name,
      channel.type ?? "channel",
      channel.description ?? "",
      channel.isPrivate ? 1 : 0,
      channel.createdBy ?? null,
      channel.createdAt ?? new Date().toISOString(),
    );
    const created = this.byId(id);
    if (!created) throw new Error(`the channel ${id} was not stored`);
    return created;
  }

  /** The name as a slug, with a number behind it when somebody has it already. */
  freeSlug(name: string): string {
    const wanted = slugOf(name, "channel");
    // With lab and lab-2 in use this gives lab-3. A name whose slug is discover gives discover-2
    // even when no channel has it, because the bare word is a path already.
    for (let number = 1; ; number++) {
      const slug = number === 1 ? wanted : `${wanted}-${number}`;
      if (!takenSlugs.has(slug) && !this.bySlug(slug)) return slug;
    }
  }

  /**
   * Each row is joined with users or with agents, depending on its type, and the other side stays
   * NULL: coalesce picks the name that exists, or the id when neither does. Without a type, both
   * kinds come.
   */
  members(channelId: string, type: Member["member_type"] | null = null): Member[] {
    return this.store.all<Member>(
      `SELECT m.member_id, m.member_type, coalesce(u.name, a.name, m.member_id) AS name,
         coalesce(u.slug, a.slug, m.member_id) AS slug, m.role, m.listen_mode, u.email, m.joined_at, m.last_read_at
       FROM members m
       LEFT JOIN users u ON m.member_type = 'user' AND u.id = m.member_id
       LEFT JOIN agents a ON m.member_type = 'agent' AND a.id = m.member_id
       WHERE m.channel_id = :channelId AND (:type IS NULL OR m.member_type = :type) ORDER BY m.joined_at, m.member_id`,
      { channelId, type },
    );
  }

  /** Those to which somebody belongs, by name. */
  ofMember(memberId: string): Channel[] {
    return this.store.all<Channel>(
      "SELECT c.* FROM channels c JOIN members m ON m.channel_id = c.id WHERE m.member_id = ? ORDER BY c.name",
      memberId,
    );
  }

  member(channelId: string, memberId: string): Pick<Member, "role" | "last_read_at"> | undefined {
    return this.store.get(
      "SELECT role, last_read_at FROM members WHERE channel_id = ? AND member_id = ?",
      channelId,
      memberId,
    );
  }

  /** Answers false for somebody who is a member already. */
  addMember(channelId: string, member: NewMember): boolean {
    // One moment serves for both columns, so reading starts where membership does. For somebody
    // who is in already no row changes: role, listen mode and last_read_at stay as they were.
    const joinedAt = member.joinedAt ?? new Date().toISOString();
    return (
      this.store.run(
        `INSERT INTO members (channel_id, member_id, member_type, role, listen_mode, joined_at, last_read_at)
         VALUES (?, ?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`,
        channelId,
        member.id,
        member.type,
        member.role ?? "member",
        member.listenMode ?? "mention",
        joinedAt,
        joinedAt,
      ) > 0
    );
  }

  removeMember(channelId: string, memberId: string): boolean {
    return this.store.run("DELETE FROM members WHERE channel_id = ? AND member_id = ?", channelId, memberId) > 0;
  }

  knownDirectMessage(one: string, other: string): Channel | undefined {
    return this.store.get<Channel>("SELECT * FROM channels WHERE dm_pair = ?", pairOf(one, other));
  }

  /** The conversation of two people; it is made when they first write to each other. */
  directMessage(one: string, other: string, createdAt?: string): Channel {
    const known = this.knownDirectMessage(one, other);
    if (known) return known;
    // These steps belong in one write of the caller. A channel left without its dm_pair would not
    // be found by knownDirectMessage, and the same two people would get a second one.
    const id = newId("ch");
    const channel = this.create({
      id,
      slug: id.replace("ch_", "dm-"),
      name: "Direct message",
      type: "dm",
      isPrivate: true,
      createdBy: one,
      createdAt,
    });
    this.store.run("UPDATE channels SET dm_pair = ? WHERE id = ?", pairOf(one, other), id);
    for (const person of [one, other]) this.addMember(id, { id: person, type: "user", joinedAt: createdAt });
    return channel;
  }
}
