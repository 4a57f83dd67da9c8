/*
 * Sets up the sample's links to the outside: two messenger bots with a room each, a webhook
 * through which a board reports, and a webhook that sends to a display. fillBridges looks up both
 * channels, then passes their ids to helpers that write straight into the engine's stores.
 * Creation and delivery times are worked out from the one `now`, so they keep their distance from
 * each other.
 */
import { boardAlertLinks } from "../boards/board-alerts";
import type { Bot, MessengerKey, Room } from "../bridges/bridges";
import { newId, newSecret } from "../core/ids";
import { hashOfKey } from "../core/passwords";
import type { Engine } from "../engine";
import { standInToken } from "../outside/messenger";
import { momentOf } from "./moments";

/** Growers read and write in Telegram and Slack, a board tells the office, and a display in the cellar hears of frost. */
export function fillBridges(engine: Engine, now: number): void {
  const frost = engine.channels.bySlug("frost-alerts");
  const office = engine.channels.bySlug("office");
  // Comes before the first write: if either channel is missing, no bot, room or connector is
  // stored.
  if (!frost || !office) return;
  const created_at = momentOf("12d 10:00", now);
  const join = (bot: Bot, room: Pick<Room, "outside_id" | "outside_name" | "agent_id">) =>
    engine.bridges.rooms.put(frost.id, {
      ...room,
      ...{ id: newId("room"), bot_id: bot.id, channel_id: frost.id, direction: "both", created_at },
    });
  const upperVillage = { outside_id: "-1002218840017", outside_name: "Frost line, upper village" };
  join(addBot(engine, "telegram", "halmwetter_frost_bot"), { ...upperVillage, agent_id: "agt_almanac" });
  const growers = { outside_id: "C0MOSELLE", outside_name: "moselle-growers" };
  join(addBot(engine, "slack", "T0HALMWETTER", "Halmwetter"), { ...growers, agent_id: null });

  linkOfficeBoard(engine, office.id);
  addDisplay(engine, frost.id, now);
}

/**
 * The token is made from the engine's password and the account, the secret is drawn fresh, and
 * both are sealed before they enter the record. Without a `name` the account with an @ in front
 * serves, as for Telegram.
 */
function addBot(
  { bridges, secrets, sealed }: Engine,
  messenger: MessengerKey,
  account: string,
  name = `@${account}`,
): Bot {
  const bot: Bot = {
    ...{ id: newId("bot"), messenger, account, name, agent_id: "agt_dispatch", is_connected: true },
    token: sealed.seal(standInToken(secrets.password, account)),
    secret: sealed.seal(newSecret()),
  };
  bridges.bots.put(messenger, bot);
  return bot;
}

/**
 * Has to be spread first, so that the fields written after it win: the display replaces `enabled`,
 * both counts, `last_used_at` and `secret`.
 */
const unused = { enabled: true, success_count: 0, error_count: 0, last_used_at: null, token_hash: null, secret: null };

function linkOfficeBoard({ connectors, store }: Engine, channelId: string): void {
  const connectorId = newId("cnr");
  connectors.all.put(channelId, {
    ...{ ...unused, id: connectorId, channel_id: channelId, name: "Crewline: Office" },
    config: { type: "inbound_webhook", authorName: "Task Alerts", triggerAgents: [], filterEvents: [] },
    token_hash: hashOfKey(newSecret()),
  });
  const notify_on = { create: true, status: true, comment: false };
  boardAlertLinks(store).put("", { id: "board_office", qor_channel: "office", channelId, connectorId, notify_on });
}

/** Switched off: nobody answers at its address. */
function addDisplay({ connectors, sealed }: Engine, channelId: string, now: number): void {
  const id = newId("cnr");
  // An entry with `error` becomes a failed delivery with status 503, the others succeed with 200.
  // The connector's totals further down are written by hand and must agree: three successes, one
  // error, last used at 2d 06:40.
  const tries = [
    { at: "3d 04:02", ms: 190 },
    { at: "3d 04:12", ms: 2014, error: "upstream asleep until 06:30" },
    { at: "2d 06:39", ms: 166 },
    { at: "2d 06:40", ms: 171 },
  ];
  for (const { at, ms, error } of tries)
    connectors.deliveries.put(id, {
      ...{ id: newId("dlv"), direction: "outbound", method: "POST", duration_ms: ms, created_at: momentOf(at, now) },
      ...(error ? { status: "failed", status_code: 503, error } : { status: "success", status_code: 200 }),
    });
  connectors.all.put(channelId, {
    ...{ ...unused, id, channel_id: channelId, name: "Night board in the cellar", enabled: false },
    config: {
      ...{ type: "outbound_webhook", url: "https://display.halmwetter.example/frost", method: "POST" },
      ...{ headers: { "Content-Type": "application/json" }, events: ["post_message", "on_agent_respond"] },
      ...{ retryCount: 3, retryDelayMs: 1000 },
    },
    ...{ success_count: 3, error_count: 1, last_used_at: momentOf("2d 06:40", now) },
    secret: sealed.seal(newSecret()),
  });
}
