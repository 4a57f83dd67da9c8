/*
 * Gives admins the routes to list Slack bots, join their channels to channels here, undo that and
 * send a test message, and opens the address where Slack's updates arrive. The handlers check the
 * input and rename fields; the rules for joining and leaving are in the shared room functions.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import type { Engine } from "../engine";
import { registerArrivals } from "./inbox";
import { findBot, joinRoom, leaveRoom, roomsOf, syncModeOf } from "./rooms";

/** The workspaces of Slack whose bot this engine runs, and the channels there that are joined to channels here. */
export function registerSlackBridges(api: Api, engine: Engine): void {
  const { bridges } = engine;
  // Throws when there is no such bot, so the handlers need no check of their own.
  const find = (id: string) => findBot(engine, "slack", id);

  api.admin("GET /api/admin/slack-bots", () => ({
    ok: true,
    bots: bridges.bots.list("slack").map((bot) => ({
      id: bot.id,
      workspace_name: bot.name,
      workspace_id: bot.account,
      status: "active",
      agent_name: bridges.agentOf(bot)?.name ?? null,
    })),
  }));

  api.admin("GET /api/admin/slack-bots/:bot/channels", ({ params }) => ({
    ok: true,
    channels: roomsOf(engine, find(params.bot)).map((room) => ({
      id: room.id,
      slack_channel_id: room.outside_id,
      slack_channel_name: room.outside_name,
      agent_id: room.agent_id,
      qor_channel_id: room.channel_id,
      sync_mode: syncModeOf("slack", room.direction),
    })),
  }));

  api.admin("POST /api/admin/slack-bots/:bot/channels", ({ params, body }) => {
    // The id must be a capital C or G and at least six more capitals or digits: "C0123456" passes,
    // "#general" does not. `syncMode` may be any string here, because joinRoom refuses the ones it
    // can't match.
    const wanted = body({
      slackChannelId: z.string().regex(/^[CG][A-Z0-9]{6,}$/),
      slackChannelName: z.string().max(200).optional(),
      qorChannelId: z.string(),
      syncMode: z.string(),
    });
    // No agent is passed on, so a room joined here is stored with `agent_id` null.
    joinRoom(engine, find(params.bot), {
      outsideId: wanted.slackChannelId,
      outsideName: wanted.slackChannelName,
      channelId: wanted.qorChannelId,
      syncMode: wanted.syncMode,
    });
    return { ok: true };
  });

  api.admin("DELETE /api/admin/slack-bots/:bot/channels/:id", ({ params }) => {
    leaveRoom(engine, find(params.bot), params.id);
    return { ok: true };
  });

  api.admin("POST /api/admin/slack-bots/:bot/test", async ({ params, body }) => {
    const { channelId, message } = body({ channelId: z.string().max(200), message: z.string().min(1).max(4000) });
    // Goes straight to the messenger and not through the Outbox: a failure reaches the admin at
    // once and is not tried again, and no copy is kept.
    await bridges.messengers.slack.send(bridges.accountOf(find(params.bot)), { room: channelId, text: message });
    return { ok: true };
  });

  registerArrivals(api, engine, "slack");
}
