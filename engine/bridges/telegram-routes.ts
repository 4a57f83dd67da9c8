/*
 * Lets admins install Telegram bots, connect their webhooks, join chats to channels and send test
 * messages, and lets users link their own accounts and see a channel's bridges. Installing only
 * stores a bot whose token Telegram has accepted; connecting its webhook is a separate call.
 * Linking starts here with a code and ends in the inbox, when the person sends that code to the
 * bot. Updates from Telegram come in by the route registered last.
 */
import { z } from "zod";
import { ownChannel } from "../channels/channel-access";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { notFound } from "../core/refusal";
import type { Engine } from "../engine";
import type { Bot } from "./bridges";
import { registerArrivals } from "./inbox";
import { findBot, joinRoom, leaveRoom, roomsOf, syncModeOf } from "./rooms";

const mostBridges = 50;

/** Telegram bots, the chats that are joined to channels, and whose account is whose. */
export function registerTelegramBridges(api: Api, engine: Engine): void {
  const { bridges, agents, sealed } = engine;
  // Looks among Telegram's bots at each request and throws when the id is not found, so handlers
  // can go on with the result.
  const find = (id: string) => findBot(engine, "telegram", id);

  api.admin("GET /api/admin/telegram-bots", () => ({
    bots: bridges.bots.list("telegram").map((bot) => ({
      id: bot.id,
      bot_username: bot.account,
      status: "active",
      default_agent_id: bot.agent_id,
      agent_name: bridges.agentOf(bot)?.name ?? null,
    })),
  }));

  api.admin("POST /api/admin/telegram-bots", async ({ body }) => {
    const { botUsername, botToken, defaultAgentId, webhookSecret } = body({
      botUsername: z.string().regex(/^\w{1,64}$/),
      botToken: z.string().regex(/^\d{5,}:[\w-]{20,}$/),
      defaultAgentId: z.string(),
      webhookSecret: z.string().regex(/^[\w-]{48}$/),
    });
    // Looked up before Telegram is asked, so a wrong agent costs no call outside.
    const agent = agents.findUsable(defaultAgentId);
    if (!agent) throw notFound("agent");
    // Once it is installed, nobody is asked for its token again.
    await bridges.messengers.telegram.check({ name: botUsername, token: botToken });
    // A bot installed again under the same name keeps its id, so its rooms and copies, which refer
    // to that id, still belong to it. There is no await from here to the put, so two requests at
    // once can't both find the name free.
    const known = bridges.bots.list("telegram").find(({ account }) => account === botUsername);
    const bot: Bot = {
      id: known?.id ?? newId("bot"),
      messenger: "telegram",
      account: botUsername,
      name: `@${botUsername}`,
      agent_id: agent.id,
      token: sealed.seal(botToken),
      secret: sealed.seal(webhookSecret),
      is_connected: false,
    };
    // Replaces the whole record, token and secret included, and `is_connected` starts from false
    // again.
    bridges.bots.put("telegram", bot);
    return { bot: { id: bot.id } };
  });

  api.admin("GET /api/admin/telegram-bots/:bot/webhook", async ({ params }) => {
    const bot = find(params.bot);
    // This is Telegram's own account of incoming delivery. The Outbox's troubles below are about
    // the other way, from channels to chats.
    const { url, pending, lastError } = await bridges.messengers.telegram.webhook(bridges.accountOf(bot));
    // Nobody in the channel sees that their words stay there.
    const silent = roomsOf(engine, bot).find(({ id }) => bridges.outbox.troubles.has(id));
    // The prefix goes because the room's name is put in front instead: "Telegram: chat not found"
    // for a chat called Family is shown as "Family: chat not found".
    const reason = bridges.outbox.troubles.get(silent?.id ?? "")?.replace(/^Telegram: /, "");
    const trouble = silent && `${silent.outside_name ?? silent.outside_id}: ${reason}`;
    // Telegram's own error comes first. The trouble of a room, the first one found, shows only
    // when there is none.
    const error = lastError ?? trouble;
    const expected_url = bridges.addressOf(bot);
    // Counts as registered only when Telegram delivers to exactly the address that this engine
    // expects; a webhook set to another one gives false.
    const webhook = { registered: url === expected_url, url, expected_url, pending_update_count: pending };
    // Spreading an undefined or null error adds nothing, so the field is absent when all goes
    // well.
    return { webhook: { ...webhook, ...(error && { last_error_message: error }) } };
  });

  api.admin("POST /api/admin/telegram-bots/:bot/webhook", async ({ params }) => {
    await bridges.connect(find(params.bot));
    return {};
  });

  api.admin("GET /api/admin/telegram-bots/:bot/channels", ({ params }) => ({
    channels: roomsOf(engine, find(params.bot)).map((room) => ({
      id: room.id,
      telegram_chat_id: room.outside_id,
      telegram_chat_name: room.outside_name,
      qor_channel_id: room.channel_id,
      agent_name: agents.find(room.agent_id ?? "")?.name ?? null,
      sync_mode: syncModeOf("telegram", room.direction),
    })),
  }));

  api.admin("POST /api/admin/telegram-bots/:bot/channels", ({ params, body }) => {
    // Chat ids are digits with an optional minus, such as "-1001234567", and stay strings
    // throughout.
    const wanted = body({
      telegramChatId: z.string().regex(/^-?\d{3,20}$/),
      telegramChatName: z.string().max(200).optional(),
      qorChannelId: z.string(),
      agentId: z.string().optional(),
      syncMode: z.string(),
    });
    joinRoom(engine, find(params.bot), {
      outsideId: wanted.telegramChatId,
      outsideName: wanted.telegramChatName,
      channelId: wanted.qorChannelId,
      agentId: wanted.agentId,
      syncMode: wanted.syncMode,
    });
    return {};
  });

  api.admin("DELETE /api/admin/telegram-bots/:bot/channels/:id", ({ params }) => {
    leaveRoom(engine, find(params.bot), params.id);
    return {};
  });

  api.admin("POST /api/admin/telegram-bots/:bot/test", async ({ params, body }) => {
    const { chatId, text } = body({ chatId: z.string().max(200), text: z.string().min(1).max(4000) });
    // Waits for Telegram's answer, so a refusal goes back to the admin. The chat need not be
    // joined to a channel.
    await bridges.messengers.telegram.send(bridges.accountOf(find(params.bot)), { room: chatId, text });
    return {};
  });

  api.user("POST /api/connectors/telegram/:bot/link-code", ({ person, params }) => {
    // The code is tied to this person and this bot, and runs out after 15 * 60 = 900 seconds. Sent
    // to another bot, it is refused without being used up.
    const { code, expiresAt } = bridges.accounts.code(person.id, find(params.bot).id);
    return { code, instruction: `Send /link ${code} to the bot.`, expiresAt };
  });

  api.user("GET /api/channels/:slug/telegram-bridges", ({ person, params }) => {
    const rooms = bridges.rooms.list(ownChannel(engine, person, params.slug).id);
    // Says whether the person asking has linked an account, so it is the same in each bridge of
    // the list.
    const linked = bridges.accounts.accountOf(person.id) !== undefined;
    const shown = rooms.flatMap((room) => {
      const bot = bridges.bots.get(room.bot_id, "telegram");
      // Rooms for which no Telegram bot is found are dropped before the cut to `mostBridges`, so
      // they take up none of the 50 places.
      if (!bot) return [];
      const { id, outside_name: telegram_chat_name, created_at } = room;
      const sync_mode = syncModeOf("telegram", room.direction);
      return [{ id, bot_id: bot.id, bot_username: bot.account, telegram_chat_name, sync_mode, linked, created_at }];
    });
    return { bridges: shown.slice(0, mostBridges) };
  });

  registerArrivals(api, engine, "telegram");
}
