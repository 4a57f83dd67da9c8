import type { WebSocket } from "ws";
import { NO_LONGER_MEMBER } from "../../src/shared/close-reasons";
import { mostUnsent, sendTo } from "../core/sockets";
import type { Store } from "../core/store";
import { everybody } from "./messages";

export interface Frame {
  type: string;
  [field: string]: unknown;
}

/** What a channel's tab shows as a whole, where no frame brings the single change. */
type ChannelTool = "canvas" | "connectors" | "conversations" | "config" | "code";

/** One open socket of one person in one channel. */
export interface Connection {
  channelId: string;
  userId: string;
  userName: string;
  /** The sign-in of the client that it belongs to: one person may have several open. */
  signIn: string;
  socket: WebSocket;
}

/** How many numbered frames a channel keeps for sockets that come back. */
const keptFrames = 2000;
/** More than this is not replayed: the client reads the channel anew. */
const longestReplay = mostUnsent / 2;
/** The list of who is there goes to everybody there, so when many come at once it waits for the next of them. */
const presenceEveryMs = 300;
/** It is as long as they are many, and waits the longer. */
const usualCrowd = 100;
/**
 * How many sockets one person may have in a channel, and in how many sign-ins they are told of what concerns them: one for
 * each of their computers, and some that just broke.
 */
const mostSockets = 10;

export const send = ({ socket }: Connection, frame: Frame | string): void =>
  sendTo(socket, typeof frame === "string" ? frame : JSON.stringify(frame));

const toEverybody = `"mentions":["${everybody.id}"]`;

/** Gives each reader of a frame the text for them: in a message to everybody they find their own id. */
function copiesOf(text: string): (reader: Connection) => string {
  const start = text.indexOf(toEverybody);
  if (start < 0) return () => text;
  const [before, after] = [text.slice(0, start), text.slice(start + toEverybody.length)];
  return ({ userId }) => `${before}"mentions":["${userId}"]${after}`;
}

/** The open sockets of all channels, and the numbered stream of each. */
export class ChannelHub {
  private readonly connections = new Map<string, Set<Connection>>();
  /** By sign-in, the newest last in both. */
  private readonly clients = new Map<string, Connection[]>();
  /** Channels that have just been told who is there, and whether that has changed since. */
  private readonly toldPresence = new Map<string, boolean>();

  constructor(private readonly store: Store) {}

  private inChannel(channelId: string): Connection[] {
    return [...(this.connections.get(channelId) ?? [])];
  }

  /**
   * Sends a frame that every member must get exactly once, also after a lost connection: it gets the channel's next
   * number and is kept. It goes out when the change that it tells of is stored.
   */
  publish(channelId: string, frame: Frame): void {
    this.store.write(() => {
      const streamSeq = this.head(channelId) + 1;
      const text = JSON.stringify({ ...frame, streamSeq });
      this.store.run("UPDATE channels SET head = ? WHERE id = ?", streamSeq, channelId);
      this.store.run("INSERT INTO frames (channel_id, seq, frame) VALUES (?, ?, ?)", channelId, streamSeq, text);
      if (streamSeq % 100 === 0) this.forgetOld(channelId, streamSeq);
      this.store.after(() => {
        const copyFor = copiesOf(text);
        for (const connection of this.inChannel(channelId)) send(connection, copyFor(connection));
      });
    });
  }

  /** What can't be replayed any more, as too much has come since. */
  private forgetOld(channelId: string, streamSeq: number): void {
    const tooMuch = this.store.get<{ seq: number }>(
      `SELECT seq FROM (SELECT seq, sum(octet_length(frame)) OVER (ORDER BY seq DESC) AS size FROM frames WHERE channel_id = ?)
       WHERE size > ? ORDER BY seq DESC LIMIT 1`,
      channelId,
      longestReplay,
    );
    const last = Math.max(streamSeq - keptFrames, tooMuch?.seq ?? 0);
    this.store.run("DELETE FROM frames WHERE channel_id = ? AND seq <= ?", channelId, last);
  }

  /**
   * Sockets that come back, and whoever joins later, hear of a message only what it says now: null once it is deleted. The
   * frames keep their numbers, or the rest would count as missing. Of its earlier changes nothing else is left: each with
   * the new text would make a thousand copies of a long one.
   */
  retell(channelId: string, messageId: string, content: string | null): void {
    this.store.run(
      `UPDATE frames SET frame = CASE
         WHEN :content IS NULL THEN json_object('type', 'message_deleted', 'messageId', :messageId, 'streamSeq', seq)
         WHEN frame LIKE :sent THEN json_set(frame, '$.content', :content)
         ELSE json_object('type', 'superseded', 'streamSeq', seq) END
       WHERE channel_id = :channelId AND (frame LIKE :sent OR frame LIKE :edited)`,
      {
        ...{ channelId, messageId, content },
        sent: `{"type":"message","id":"${messageId}"%`,
        edited: `{"type":"message_edited","messageId":"${messageId}"%`,
      },
    );
  }

  /** Nothing leads to the replies of a deleted message any more, but for those that stand in the channel too. */
  forgetReplies(channelId: string, rootId: string): void {
    this.store.run(
      `UPDATE frames SET frame = json_object('type', 'superseded', 'streamSeq', seq)
       WHERE channel_id = :channelId AND (
         (frame LIKE '{"type":"message",%' AND instr(frame, :reply))
         OR (frame LIKE '{"type":"message_edited",%'
           AND frame ->> '$.messageId' IN (SELECT id FROM messages WHERE parent_id = :rootId AND broadcast = 0)))`,
      { channelId, rootId, reply: `"parentId":"${rootId}","broadcast":false` },
    );
  }

  /**
   * What was told of these entries, or of all digests, is told to nobody who comes later: they have other words now, or
   * none.
   */
  forget(channelId: string, type: "memory_updated" | "digest_generated", ids: string[] | null = null): void {
    this.store.run(
      `UPDATE frames SET frame = json_object('type', 'superseded', 'streamSeq', seq)
       WHERE channel_id = :channelId AND frame LIKE :told
         AND (:ids IS NULL OR frame ->> '$.entry.id' IN (SELECT value FROM json_each(:ids)))`,
      { channelId, told: `{"type":"${type}"%`, ids: ids && JSON.stringify(ids) },
    );
  }

  /** Whoever has the tool open loads it again. */
  toolChanged(channelId: string, tool: ChannelTool): void {
    this.publish(channelId, { type: "tool_changed", tool });
  }

  /** Sends a passing frame to who is there now. */
  tell(channelId: string, frame: Frame, isMeant: (connection: Connection) => boolean = () => true): void {
    const text = JSON.stringify(frame);
    this.store.after(() => {
      for (const connection of this.inChannel(channelId)) if (isMeant(connection)) send(connection, text);
    });
  }

  /** Sends a frame once to each client of these people. Its newest socket is taken: older ones may have died unnoticed. */
  tellPeople(isMeant: (userId: string) => boolean, frame: Frame): void {
    const text = JSON.stringify(frame);
    this.store.after(() => {
      for (const newest of this.newestOfClients()) if (isMeant(newest.userId)) send(newest, text);
    });
  }

  private newestOfClients(): Connection[] {
    const told = new Map<string, number>();
    return [...this.clients.values()].reverse().flatMap((all) => {
      const newest = all.at(-1);
      if (!newest) return [];
      const before = told.get(newest.userId) ?? 0;
      told.set(newest.userId, before + 1);
      return before < mostSockets ? newest : [];
    });
  }

  /** Who has the client open. */
  present(): ReadonlySet<string> {
    return new Set(this.newestOfClients().map(({ userId }) => userId));
  }

  hasRoomFor(channelId: string, userId: string): boolean {
    return this.inChannel(channelId).filter((connection) => connection.userId === userId).length < mostSockets;
  }

  private head(channelId: string): number {
    const row = this.store.get<{ head: number }>("SELECT head FROM channels WHERE id = ?", channelId);
    if (!row) throw new Error(`no channel ${channelId}`);
    return row.head;
  }

  /**
   * Lets a socket into its channel. `since` is the last number that its client holds: what it missed comes first.
   * All of this is one step, so no frame can fall between the head that is told and the first live one.
   */
  join(connection: Connection, since: number | null, pendingApprovals: object[]): void {
    const { channelId, signIn } = connection;
    const all = this.connections.get(channelId) ?? new Set();
    this.connections.set(channelId, all.add(connection));
    const own = this.clients.get(signIn) ?? [];
    own.push(connection);
    this.clients.delete(signIn);
    this.clients.set(signIn, own);
    const streamSeq = this.head(channelId);
    send(connection, {
      type: "connected",
      streamSeq,
      ...this.presence(channelId),
      reachabilityEnabled: true,
      pendingApprovals,
    });
    if (since !== null) this.replay(connection, since, streamSeq);
    this.tellPresence(channelId, connection);
  }

  private replay(connection: Connection, since: number, streamSeq: number): void {
    const kept = this.store.get<{ count: number; size: number }>(
      `SELECT count(*) AS count, coalesce(sum(octet_length(frame)), 0) AS size FROM frames
       WHERE channel_id = ? AND seq > ?`,
      connection.channelId,
      since,
    );
    if (kept?.count === streamSeq - since && kept.size <= longestReplay) {
      const missed = this.store.all<{ frame: string }>(
        "SELECT frame FROM frames WHERE channel_id = ? AND seq > ? ORDER BY seq",
        connection.channelId,
        since,
      );
      for (const { frame } of missed) send(connection, `${copiesOf(frame)(connection).slice(0, -1)},"replayed":true}`);
      send(connection, { type: "replay_complete", streamSeq, since, count: missed.length });
    } else {
      const reason = since > streamSeq ? "cursor_ahead" : "cursor_too_old";
      send(connection, { type: "cursor_expired", streamSeq, snapshot_required: true, since, reason });
    }
  }

  leave(connection: Connection): void {
    const all = this.connections.get(connection.channelId);
    if (!all?.delete(connection)) return;
    const left = this.clients.get(connection.signIn)?.filter((other) => other !== connection) ?? [];
    if (left.length) this.clients.set(connection.signIn, left);
    else this.clients.delete(connection.signIn);
    if (all.size === 0) this.connections.delete(connection.channelId);
    this.tellPresence(connection.channelId);
  }

  /** The newcomer knows it already; their other computers don't. */
  private tellPresence(channelId: string, newcomer?: Connection): void {
    if (this.toldPresence.has(channelId)) {
      this.toldPresence.set(channelId, true);
      return;
    }
    this.toldPresence.set(channelId, false);
    this.tell(channelId, { type: "presence", ...this.presence(channelId) }, (connection) => connection !== newcomer);
    setTimeout(
      () => {
        const hasChanged = this.toldPresence.get(channelId);
        this.toldPresence.delete(channelId);
        if (hasChanged) this.tellPresence(channelId);
      },
      presenceEveryMs * Math.max(1, this.inChannel(channelId).length / usualCrowd),
    ).unref();
  }

  private presence(channelId: string) {
    const connections = this.inChannel(channelId);
    const names = new Map(connections.map(({ userId, userName }) => [userId, userName]));
    return {
      connections: connections.length,
      presence: [...names].map(([userId, userName]) => ({ userId, userName })),
    };
  }

  /** Sends people away from a channel, one person or all. An ordinary code: their other channels stay open. */
  dismiss(channelId: string, userId?: string): void {
    this.store.after(() => {
      for (const connection of this.inChannel(channelId))
        if (!userId || connection.userId === userId) connection.socket.close(1000, NO_LONGER_MEMBER);
    });
  }
}
