import { setTimeout as sleep } from "node:timers/promises";
import { messageOf } from "../../src/shared/message-of";
import { filesOf, type Message, messageById, metadataOf } from "../channels/messages";
import { type Records, recordsOf } from "../core/records";
import type { Engine } from "../engine";
import type { Bot, Room } from "./bridges";
import { isFinal } from "./messenger";

const longestPauseMs = 60_000;

/** Takes what is written in channels to the rooms that they are joined to, in its order and however long that takes. */
export class Outbox {
  /** What has not arrived yet, by rooms. */
  private readonly waiting: Records<{ id: string; message_id: string }>;
  private readonly underWay = new Set<string>();
  /** Why the last message did not arrive, by rooms. */
  readonly troubles = new Map<string, string>();

  constructor(private readonly engine: Engine) {
    this.waiting = recordsOf(engine.store, "bridge_outgoing");
    engine.channelEvents.listen((_, { by, messageId }) => {
      const message = by === "system" || !messageId ? undefined : messageById(engine.store, messageId);
      if (message) this.add(message);
    });
  }

  /** Goes on with what an earlier run of the engine has left, also for rooms that are gone since. */
  begin(): void {
    for (const roomId of this.waiting.scopes()) this.carryAll(roomId);
  }

  /** What came in does not go out again. */
  private add(message: Message): void {
    if (metadataOf(message)?.bridge) return;
    const { bridges } = this.engine;
    for (const room of bridges.rooms.list(message.channel_id)) {
      const bot = bridges.bots.get(room.bot_id);
      if (room.direction === "in" || !bot || !bridges.messengerOf(bot).address) continue;
      this.waiting.put(room.id, { id: `${room.id}:${message.id}`, message_id: message.id }, message.created_at);
      this.engine.store.after(() => this.carryAll(room.id));
    }
  }

  private carryAll(roomId: string): void {
    if (this.underWay.has(roomId)) return;
    this.underWay.add(roomId);
    this.empty(roomId).catch((error: unknown) => {
      this.underWay.delete(roomId);
      if (!this.engine.closing.aborted) console.error("Messages to a messenger wait for the next one:", error);
    });
  }

  private async empty(roomId: string): Promise<void> {
    const { closing, line, speed, store } = this.engine;
    let pauseMs = 1000;
    for (;;) {
      // Where the room is gone thousands are let go, and nothing in that takes time in which others have their turn.
      await line.next(roomId);
      if (closing.aborted) return;
      const next = this.waiting.first(roomId);
      if (!next) break;
      const isDone = await this.carry(roomId, next.message_id);
      if (closing.aborted) return;
      if (isDone) {
        await store.writeInTime(() => this.waiting.remove(next.id), closing);
        pauseMs = 1000;
        continue;
      }
      await sleep(pauseMs / speed, undefined, { signal: closing }).catch(() => {});
      if (closing.aborted) return;
      pauseMs = Math.min(longestPauseMs, 2 * pauseMs);
    }
    this.underWay.delete(roomId);
  }

  /** False when it is worth another try. */
  private async carry(roomId: string, messageId: string): Promise<boolean> {
    const { bridges, store } = this.engine;
    const room = bridges.rooms.get(roomId);
    const bot = room && bridges.bots.get(room.bot_id);
    const message = messageById(store, messageId);
    if (!room || !message || !bot) return true;
    try {
      await this.send(bot, room, message);
      this.troubles.delete(room.id);
      return true;
    } catch (error) {
      this.troubles.set(room.id, messageOf(error));
      if (!isFinal(error)) return false;
      console.error(`A message did not get to ${room.outside_id}:`, messageOf(error));
      return true;
    }
  }

  private async send(bot: Bot, room: Room, message: Message): Promise<void> {
    const { bridges, closing, store } = this.engine;
    const thread = message.parent_id ? bridges.copies.inRoom(room, message.parent_id) : undefined;
    const text = this.textOf(bot, room, message);
    const sent = await bridges.messengerOf(bot).send(bridges.accountOf(bot), { room: room.outside_id, text, thread });
    if (!closing.aborted)
      // Without room for it, the message would count as not sent, and go out again and again.
      await store.writeInTime(() => bridges.copies.keep(bot, sent.id, message.id, room), closing);
  }

  /** The bot speaks for everybody there: whoever is not its own agent is named. */
  private textOf(bot: Bot, room: Room, { id, author_id, author_name, content }: Message): string {
    const names = new Map(filesOf(this.engine.store, [id]).map((file) => [file.id, file.file_name]));
    const text = content.replace(/\[attachment:(att_[\w-]+)\]/g, (_, file) => `(${names.get(file) ?? "a file"})`);
    return author_id === this.engine.bridges.agentOf(bot, room)?.id ? text : `${author_name}: ${text}`;
  }
}
