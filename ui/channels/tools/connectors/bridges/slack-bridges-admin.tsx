/*
 * Gives administrators the Slack part of a channel's bridges. BotsSection gets a loader that
 * fetches and parses the bots, and a function that draws the panel for a bot. The panel is keyed
 * by bot id, so another bot starts with fresh state instead of inheriting the last one's.
 */
import { BotsSection } from "./bots-section";
import { adminBridgeDeps, bridgeAnswer } from "./bridge-request";
import { parseSlackBots } from "./slack";
import { slackBotsClient } from "./slack-bots-client";
import { SlackBridgePanel } from "./slack-bridge-panel";

const loadBots = async () =>
  parseSlackBots(await bridgeAnswer(slackBotsClient.list(adminBridgeDeps), "Slack bridge unavailable."));

/** Joins a channel to channels of Slack, for administrators. */
export const SlackBridgesAdmin = ({ channelId }: { channelId: string }) => (
  <BotsSection
    title="Slack"
    testId="slack-bridge"
    menuName="Slack workspace"
    load={loadBots}
    nameOf={({ workspace }) => workspace}
    empty={() => (
      <p className="joins-text faint">
        No Slack workspace bot is installed yet. It is set up once per workspace by an admin.
      </p>
    )}
  >
    {(bot) => <SlackBridgePanel key={bot.id} bot={bot} channelId={channelId} />}
  </BotsSection>
);
