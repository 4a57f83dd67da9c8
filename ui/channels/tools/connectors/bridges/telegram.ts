/*
 * Turns the engine's untyped answers about Telegram into the records the bridge panels show, and
 * checks or makes the texts that go the other way. The bot, chat and webhook readers accept
 * numbers as text through shownOf, while the reader of a channel's bridges takes strings only and
 * cuts them with clipped. List entries without the ids they need are dropped; other gaps get a
 * default or null. A webhook answer passes through parseTelegramWebhookStatus and then
 * telegramWebhookNotice, which accepts the null of the former.
 */
import { listOf, recordOf, textOf } from "@core";

/** Each reader of the engine's answers leaves out what it can't use. */

const shownOf = (value: unknown): string | undefined => (typeof value === "number" ? String(value) : textOf(value));

export interface TelegramBot {
  id: string;
  username: string;
  status: string;
  defaultAgentId: string | null;
  defaultAgentName: string | null;
}

export function parseTelegramBots(answer: unknown): TelegramBot[] {
  // flatMap filters and maps at once: an empty array drops the entry, an object is added as it is.
  return listOf(recordOf(answer)["bots"]).flatMap((entry) => {
    const bot = recordOf(entry);
    const id = textOf(bot["id"]);
    // A missing status counts as active, so only an explicit "revoked" hides a bot.
    const status = shownOf(bot["status"]) ?? "active";
    if (!id || status === "revoked") return [];
    return {
      id,
      status,
      username: shownOf(bot["bot_username"]) ?? UNNAMED_BOT,
      defaultAgentId: shownOf(bot["default_agent_id"]) ?? null,
      defaultAgentName: shownOf(bot["agent_name"]) ?? null,
    };
  });
}

const UNNAMED_BOT = "(unnamed bot)";

export interface TelegramChatMapping {
  id: string;
  chatId: string;
  chatName: string | null;
  qorChannelId: string;
  agentName: string | null;
  syncMode: string;
}

/** A bot has chats in many channels: only this one's stay. */
export function parseTelegramChatMappings(answer: unknown, channelId: string): TelegramChatMapping[] {
  return listOf(recordOf(answer)["channels"]).flatMap((entry) => {
    const mapping = recordOf(entry);
    const id = textOf(mapping["id"]);
    // Compared as text: a channel id that comes as the number 7 matches "7".
    if (!id || shownOf(mapping["qor_channel_id"]) !== channelId) return [];
    return {
      id,
      chatId: shownOf(mapping["telegram_chat_id"]) ?? "",
      chatName: shownOf(mapping["telegram_chat_name"]) ?? null,
      qorChannelId: channelId,
      agentName: shownOf(mapping["agent_name"]) ?? null,
      syncMode: shownOf(mapping["sync_mode"]) ?? "bidirectional",
    };
  });
}

export interface TelegramWebhookStatus {
  registered: boolean;
  /** Where Telegram delivers now, and where it should. */
  url: string | null;
  expectedUrl: string | null;
  /** Updates that wait to be delivered. */
  pending: number;
  lastError: string | null;
}

export function parseTelegramWebhookStatus(answer: unknown): TelegramWebhookStatus | null {
  const given = recordOf(answer)["webhook"];
  // Null means that the engine said nothing about a webhook, which is not the same as one that
  // isn't registered.
  if (typeof given !== "object" || given === null) return null;
  const { registered, url, expected_url, pending_update_count: pending, last_error_message } = recordOf(given);
  return {
    registered: registered === true,
    url: shownOf(url) ?? null,
    expectedUrl: shownOf(expected_url) ?? null,
    pending: typeof pending === "number" ? pending : 0,
    lastError: shownOf(last_error_message) ?? null,
  };
}

/**
 * The order of the checks sets the priority: registration first, then an error, then waiting
 * updates. Registered with 3 pending and no error gives "Connected · 3 update(s) waiting"; with an
 * error as well, only the error is told.
 */
export function telegramWebhookNotice(status: TelegramWebhookStatus | null): {
  tone: "ok" | "warn" | "unknown";
  text: string;
} {
  if (!status) return { tone: "unknown", text: "Webhook status unknown." };
  const { registered, url, pending, lastError } = status;
  if (!registered && url) return { tone: "warn", text: "Telegram delivers somewhere else. Connect to point it here." };
  if (!registered) return { tone: "warn", text: "Not connected: Telegram is not delivering to this workspace yet." };
  if (lastError) return { tone: "warn", text: `Connected, but Telegram reported: ${lastError}` };
  if (pending > 0) return { tone: "ok", text: `Connected · ${pending} update(s) waiting` };
  return { tone: "ok", text: "Connected: Telegram delivers to this workspace." };
}

/**
 * The type below and the lookup in parseChannelTelegramBridges both derive from this list, so a
 * new mode is added here.
 */
export const TELEGRAM_SYNC_MODES = [
  { value: "bidirectional", label: "Both ways" },
  { value: "telegram_to_qor", label: "Telegram → this channel" },
  { value: "qor_to_telegram", label: "This channel → Telegram" },
] as const;
export type TelegramSyncMode = (typeof TELEGRAM_SYNC_MODES)[number]["value"];

/** What a member is shown of a bridge comes from outside: it is cut to what fits. */
const TELEGRAM_FIELD_CLIPS = { rows: 50, id: 64, username: 64, chatName: 200, createdAt: 40 };

/**
 * Trims before it cuts, so blanks at the front don't use up the length. Text of blanks alone, and
 * whatever is not a string, becomes null.
 */
const clipped = (value: unknown, length: number): string | null =>
  (typeof value === "string" && value.trim().slice(0, length)) || null;

export interface TelegramBridgeRow {
  id: string;
  botId: string;
  botUsername: string;
  chatName: string | null;
  /**
   * A mode outside the list is shown as "Unknown" and does not cost the row.
   */
  syncMode: TelegramSyncMode | "unknown";
  syncLabel: string;
  /** Whether what the user writes there is posted under their name. */
  linked: boolean;
  createdAt: string | null;
}

export function parseChannelTelegramBridges(answer: unknown): TelegramBridgeRow[] {
  const rows = listOf(recordOf(answer)["bridges"]).flatMap((entry) => {
    const bridge = recordOf(entry);
    const id = clipped(bridge["id"], TELEGRAM_FIELD_CLIPS.id);
    const botId = clipped(bridge["bot_id"], TELEGRAM_FIELD_CLIPS.id);
    // Both ids are required, unlike the names, which have a fallback.
    if (!id || !botId) return [];
    const mode = TELEGRAM_SYNC_MODES.find(({ value }) => value === bridge["sync_mode"]);
    return {
      id,
      botId,
      botUsername: clipped(bridge["bot_username"], TELEGRAM_FIELD_CLIPS.username)?.replace(/^@/, "") || UNNAMED_BOT,
      chatName: clipped(bridge["telegram_chat_name"], TELEGRAM_FIELD_CLIPS.chatName),
      syncMode: mode?.value ?? ("unknown" as const),
      syncLabel: mode?.label ?? "Unknown",
      linked: bridge["linked"] === true || bridge["linked"] === 1,
      createdAt: clipped(bridge["created_at"], TELEGRAM_FIELD_CLIPS.createdAt),
    };
  });
  // Cut after the unusable entries are gone: 60 entries of which 15 lack an id give 45 rows, not
  // 35.
  return rows.slice(0, TELEGRAM_FIELD_CLIPS.rows);
}

export const NO_LINK_CODE_TEXT = "The engine did not return a link code.";

/** Null without a code: there is nothing to send to the bot then. */
export function parseTelegramLinkCode(answer: unknown) {
  const { code: given, instruction, expiresAt } = recordOf(answer);
  const code = textOf(given);
  if (!code) return null;
  return {
    code,
    instruction: typeof instruction === "string" ? instruction : `Send /link ${code} to the bot.`,
    expiresAt: textOf(expiresAt) ?? null,
  };
}

/**
 * Checks the shape only: five or more digits, a colon, then at least 20 letters, digits, "_" or
 * "-". "123456789:AA" fails, with just two characters after the colon.
 */
export const isTelegramBotToken = (text: string): boolean => /^\d{5,}:[\w-]{20,}$/.test(text.trim());
/**
 * The minus is allowed because Telegram gives groups negative ids.
 */
export const isTelegramChatId = (text: string): boolean => /^-?\d{3,}$/.test(text.trim());
export const normalizeBotUsername = (text: string): string => text.trim().replace(/^@/, "");

/**
 * Exactly 64 characters, which the % 64 below relies on, and only ones that Telegram accepts in a
 * secret token.
 */
const SECRET_CHARACTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_-";

/** With it Telegram shows that a delivery is its own. Nobody else ever sees it. */
export function generateWebhookSecret(
  fill = (bytes: Uint8Array<ArrayBuffer>) => crypto.getRandomValues(bytes),
): string {
  // 256 is a multiple of 64, so each character is equally likely; the byte 65 gives index 1, "B".
  // The result has 48 characters, one for each byte.
  return Array.from(fill(new Uint8Array(48)), (byte) => SECRET_CHARACTERS[byte % 64]).join("");
}
