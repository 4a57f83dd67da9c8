import { type Records, recordsOf } from "../core/records";
import type { Store } from "../core/store";
import type { Bot, Room } from "./bridges";

interface Copy {
  id: string;
  message_id: string;
  room_id: string | null;
  outside_id: string;
}

const idOf = (bot: Bot, outsideId: string) => `${bot.id}:${outsideId}`;

/** Which message of a channel is which in a messenger. So a repeated delivery is known, and replies find their thread. */
export class Copies {
  private readonly all: Records<Copy>;

  constructor(store: Store) {
    this.all = recordsOf(store, "bridge_copy");
  }

  /** Without a room for what was meant for the bot alone. */
  keep(bot: Bot, outsideId: string, messageId = "", room?: Room): void {
    const copy = { id: idOf(bot, outsideId), message_id: messageId, room_id: room?.id ?? null, outside_id: outsideId };
    this.all.put(messageId, copy);
  }

  has = (bot: Bot, outsideId: string): boolean => this.all.get(idOf(bot, outsideId)) !== undefined;

  inChannel = (bot: Bot, outsideId: string): string | undefined => this.all.get(idOf(bot, outsideId))?.message_id;

  inRoom = (room: Room, messageId: string): string | undefined =>
    this.all.list(messageId).find(({ room_id }) => room_id === room.id)?.outside_id;
}
