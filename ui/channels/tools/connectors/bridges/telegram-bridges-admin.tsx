/*
 * Shows the Telegram bots of the workspace through BotsSection, which gets a panel for a bot and
 * an install form for when there is none. A finished install calls the reload it was handed, so
 * the list is read again.
 */
import { useLoaded } from "@core";
import { BotsSection } from "./bots-section";
import { adminBridgeDeps, bridgeAnswer } from "./bridge-request";
import { parseTelegramBots } from "./telegram";
import { fetchAgentChoices, telegramBotsClient } from "./telegram-bots-client";
import { TelegramBridgePanel } from "./telegram-bridge-panel";
import { TelegramInstallForm } from "./telegram-install-form";

/**
 * Only a 404 gets wording of its own; for other statuses the callback gives undefined.
 */
const loadBots = async () =>
  parseTelegramBots(
    await bridgeAnswer(telegramBotsClient.list(adminBridgeDeps), "Telegram bridge unavailable.", (status) =>
      status === 404 ? "The Telegram bridge needs the latest engine." : undefined,
    ),
  );

/** Joins a channel to chats of Telegram, for administrators. */
export function TelegramBridgesAdmin({ channelId }: { channelId: string }) {
  // Empty until the agents have loaded, and the install form then offers "No active agents".
  const agents = useLoaded("all", fetchAgentChoices).value ?? [];
  return (
    <BotsSection
      title="Telegram"
      testId="telegram-bridge"
      menuName="Telegram bot"
      load={loadBots}
      nameOf={({ username }) => `@${username}`}
      empty={(reload) => <TelegramInstallForm agents={agents} onInstalled={reload} />}
    >
      {(bot) => <TelegramBridgePanel key={bot.id} bot={bot} channelId={channelId} agents={agents} />}
    </BotsSection>
  );
}
