/*
 * Holds the Telegram bridge requests, for administrators and for members. The client's calls
 * return the BridgeResult as it is and leave parsing to the caller. The two loaders at the end go
 * further: they parse the answer into rows for the screen. Which rights a request carries depends
 * on the deps passed in, so these must suit the route.
 */
import { listOf, recordOf, requestAsAdmin, safePath, textOf } from "@core";
import { type BridgeDeps, type BridgeResult, bridgeRequest, userBridgeDeps } from "./bridge-request";
import {
  generateWebhookSecret,
  normalizeBotUsername,
  parseChannelTelegramBridges,
  type TelegramBridgeRow,
  type TelegramSyncMode,
} from "./telegram";

export interface NewTelegramMapping {
  telegramChatId: string;
  telegramChatName?: string;
  qorChannelId: string;
  /**
   * Left out when the bot's default agent is to answer.
   */
  agentId?: string;
  syncMode: TelegramSyncMode;
}

const BOTS = "/api/admin/telegram-bots";

/**
 * The satisfies clause at the end checks that every entry takes deps first and promises a
 * BridgeResult, yet keeps each entry's own parameters for its callers.
 */
export const telegramBotsClient = {
  list: (deps: BridgeDeps) => bridgeRequest(deps, BOTS),
  // Username and token are tidied here, so a form may pass them as typed. The webhook secret is
  // made anew on each call and is not returned to the caller by this code.
  install: (deps: BridgeDeps, username: string, token: string, defaultAgentId: string) =>
    bridgeRequest(deps, BOTS, {
      method: "POST",
      json: {
        botUsername: normalizeBotUsername(username),
        botToken: token.trim(),
        defaultAgentId,
        webhookSecret: generateWebhookSecret(),
      },
    }),
  webhookStatus: (deps: BridgeDeps, bot: string) =>
    bridgeRequest(deps, safePath`/api/admin/telegram-bots/${bot}/webhook`),
  // Same path as webhookStatus; the POST is what makes it register instead of look.
  connect: (deps: BridgeDeps, bot: string) =>
    bridgeRequest(deps, safePath`/api/admin/telegram-bots/${bot}/webhook`, { method: "POST" }),
  mappings: (deps: BridgeDeps, bot: string) => bridgeRequest(deps, safePath`/api/admin/telegram-bots/${bot}/channels`),
  map: (deps: BridgeDeps, bot: string, json: NewTelegramMapping) =>
    bridgeRequest(deps, safePath`/api/admin/telegram-bots/${bot}/channels`, { method: "POST", json }),
  unmap: (deps: BridgeDeps, bot: string, mapping: string) =>
    bridgeRequest(deps, safePath`/api/admin/telegram-bots/${bot}/channels/${mapping}`, { method: "DELETE" }),
  test: (deps: BridgeDeps, bot: string, chatId: string) =>
    bridgeRequest(deps, safePath`/api/admin/telegram-bots/${bot}/test`, {
      method: "POST",
      json: { chatId, text: "Tamberlyn is connected to this chat." },
    }),
  // This route and the next lie outside the admin paths and are meant for the user's own deps.
  linkCode: (deps: BridgeDeps, bot: string) =>
    bridgeRequest(deps, safePath`/api/connectors/telegram/${bot}/link-code`, { method: "POST" }),
  bridges: (deps: BridgeDeps, slug: string) => bridgeRequest(deps, safePath`/api/channels/${slug}/telegram-bridges`),
} satisfies Record<string, (deps: BridgeDeps, ...rest: never[]) => Promise<BridgeResult>>;

export async function loadChannelTelegramBridges(
  slug: string,
  deps: BridgeDeps = userBridgeDeps,
): Promise<TelegramBridgeRow[]> {
  const result = await telegramBotsClient.bridges(deps, slug);
  // A refusal is thrown and not returned as an empty list, which would claim that the channel has
  // no bridges.
  if (!result.ok) throw new Error(result.error);
  return parseChannelTelegramBridges(result.body);
}

export interface AgentChoice {
  id: string;
  name: string;
}

/** The agents that may answer for a bot. */
export const fetchAgentChoices = (_: "all", signal: AbortSignal): Promise<AgentChoice[]> =>
  requestAsAdmin("/api/admin/agents", {
    signal,
    parse: (answer) =>
      listOf(recordOf(answer)["agents"]).flatMap((entry) => {
        const { id: given, name, slug, status } = recordOf(entry);
        const id = textOf(given);
        // A missing status is accepted, any other than "active" is not. { id: "a1" } stays and is
        // named "a1" for want of a name or slug; { id: "a2", status: "paused" } goes.
        if (!id || (status && status !== "active")) return [];
        return { id, name: textOf(name) ?? textOf(slug) ?? id };
      }),
  });
