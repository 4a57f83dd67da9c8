/*
 * Joins a messenger's rooms to channels, lists them and takes them apart again, for the routes of
 * both messengers. A room's record holds its bot, its channel and a direction, and the Outbox and
 * the inbox read that record to decide what may pass. Lookups throw a Refusal instead of giving
 * nothing, so callers can use the result at once.
 */
import { newId } from "../core/ids";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Bot, MessengerKey, Room } from "./bridges";

const directions = ["both", "in", "out"] as const;

/** What the pages call a direction. */
export const syncModeOf = (messenger: MessengerKey, direction: Room["direction"]): string =>
  ({ both: "bidirectional", in: `${messenger}_to_qor`, out: `qor_to_${messenger}` })[direction];

export function findBot({ bridges }: Engine, messenger: MessengerKey, id: string): Bot {
  const bot = bridges.bots.get(id, messenger);
  if (!bot) throw notFound("bot");
  return bot;
}

/**
 * Rooms whose channel is no longer found are left out, so they don't count as taken in joinRoom
 * either.
 */
export const roomsOf = ({ bridges, channels }: Engine, bot: Bot): Room[] =>
  bridges.rooms.list().filter((room) => room.bot_id === bot.id && channels.byId(room.channel_id));

export interface WantedRoom {
  outsideId: string;
  outsideName?: string;
  channelId: string;
  agentId?: string;
  syncMode: string;
}

/** Joins a room to a channel. It has one only, or nobody there would know where their words go. */
export function joinRoom(engine: Engine, bot: Bot, wanted: WantedRoom): void {
  const { bridges, channels, agents } = engine;
  const channel = channels.byId(wanted.channelId);
  if (!channel || channel.type === "dm") throw notFound("channel");
  // Goes back from the page's word to the direction: for a Slack bot "slack_to_qor" gives "in",
  // while "telegram_to_qor" matches nothing and is refused.
  const direction = directions.find((one) => syncModeOf(bot.messenger, one) === wanted.syncMode);
  if (!direction) throw new Refusal(400, "Choose in which direction messages go.");
  const agent = wanted.agentId ? agents.findUsable(wanted.agentId) : null;
  // Null means that no agent was asked for, undefined that the one asked for can't be used. Only
  // the second is an error.
  if (agent === undefined) throw notFound("agent");
  // Two bots that read the same room would post everything twice.
  const rooms = bridges.bots.list(bot.messenger).flatMap((one) => roomsOf(engine, one));
  const taken = rooms.find((room) => room.outside_id === wanted.outsideId);
  if (taken) throw new Refusal(409, `This is mapped to #${channels.byId(taken.channel_id)?.slug} already.`);
  // Filed under the channel, which is how the Outbox finds the rooms for a new message.
  bridges.rooms.put(channel.id, {
    id: newId("room"),
    bot_id: bot.id,
    channel_id: channel.id,
    outside_id: wanted.outsideId,
    outside_name: wanted.outsideName?.trim() || null,
    agent_id: agent?.id ?? null,
    direction,
    created_at: new Date().toISOString(),
  });
}

export function leaveRoom({ bridges }: Engine, bot: Bot, id: string): void {
  const room = bridges.rooms.get(id);
  // Covers an unknown id as well as a room of another bot, as undefined never equals the bot's id.
  if (room?.bot_id !== bot.id) throw notFound("mapping");
  bridges.rooms.remove(room.id);
}
