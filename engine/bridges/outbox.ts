import { setTimeout as sleep } from "node:timers/promises";
import { messageOf } from "../../src/shared/message-of";
import { filesOf, type Message, messageById, metadataOf } from "../channels/messages";
import type { Engine } from "../engine";
import type { Bot, Room } from "./bridges";

const mostTries = 5;

/** Takes what is written in channels to the rooms that they are joined to. */
export class Outbox {
  /** What goes to a room keeps its order. */
  private readonly lines = new Map<string, Promise<void>>();

  constructor(private readonly engine: Engine) {
    engine.channelEvents.listen((_, { by, messageId }) => {
      const message = by === "system" || !messageId ? undefined : messageById(engine.store, messageId);
      if (message) this.add(message);
    });
  }

  /** What came in does not go out again. */
  private add(message: Message): void {
    if (metadataOf(message)?.bridge) return;
    for (const room of this.engine.bridges.rooms.list(message.channel_id)) {
      if (room.direction === "in") continue;
      const line = (this.lines.get(room.id) ?? Promise.resolve()).then(() => this.carry(room, message));
      this.lines.set(room.id, line);
    }
  }

  private async carry(room: Room, message: Message): Promise<void> {
    const { bridges, closing, speed } = this.engine;
    for (let attempt = 1; attempt <= mostTries && !closing.aborted; attempt++) {
      const bot = bridges.bots.get(room.bot_id);
      if (bot?.status !== "active" || !bridges.rooms.get(room.id)) return;
      try {
        return await this.send(bot, room, message);
      } catch (error) {
        if (attempt === mostTries) console.error(`A message did not get to ${room.outside_id}:`, messageOf(error));
        else await sleep((attempt * 1000) / speed, undefined, { signal: closing }).catch(() => {});
      }
    }
  }

  private async send(bot: Bot, room: Room, message: Message): Promise<void> {
    const { bridges, closing } = this.engine;
    const thread = message.parent_id ? bridges.copies.inRoom(room, message.parent_id) : undefined;
    const text = this.textOf(bot, room, message);
    const sent = await bridges.messengerOf(bot).send(bridges.accountOf(bot), { room: room.outside_id, text, thread });
    if (!closing.aborted) bridges.copies.keep(bot, sent.id, message.id, room);
  }

  /** The bot speaks for everybody there: whoever is not its own agent is named. */
  private textOf(bot: Bot, room: Room, { id, author_id, author_name, content }: Message): string {
    const names = new Map(filesOf(this.engine.store, [id]).map((file) => [file.id, file.file_name]));
    const text = content.replace(/\[attachment:(att_[\w-]+)\]/g, (_, file) => `(${names.get(file) ?? "a file"})`);
    return author_id === this.engine.bridges.agentOf(bot, room)?.id ? text : `${author_name}: ${text}`;
  }
}
