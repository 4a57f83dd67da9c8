/*
 * Shows one Telegram bot in one channel: its webhook, the chats mapped here, a form to map
 * another, and a button to link the user's own account. TelegramBridgePanel loads webhook status
 * and mappings together and shares one actions object with its parts. Each part starts its request
 * through that object under a name such as "connect" or "map", which the buttons compare with the
 * running one. Bot requests use the administrator's deps, the account link the user's.
 */
import { Bones, Button, Field, Labelled, Select, useLoaded, useLooksAgain } from "@core";
import { MessageSquare } from "lucide-react";
import { useState } from "react";
import { ActionStatus, BotLine, MapRoom, RoomLine } from "./bridge-lines";
import { adminBridgeDeps, userBridgeDeps } from "./bridge-request";
import {
  isTelegramChatId,
  NO_LINK_CODE_TEXT,
  parseTelegramChatMappings,
  parseTelegramLinkCode,
  parseTelegramWebhookStatus,
  TELEGRAM_SYNC_MODES,
  type TelegramBot,
  type TelegramChatMapping,
  telegramWebhookNotice,
} from "./telegram";
import { type AgentChoice, telegramBotsClient } from "./telegram-bots-client";
import { type BridgeActions, useBridgeActions } from "./use-bridge-actions";
import { useRoomDraft } from "./use-room-draft";

const client = telegramBotsClient;

/** How the bot is connected, and which of its chats are joined to this channel. Neither waits for the other. */
async function loadPanel({ botId, channelId }: { botId: string; channelId: string }) {
  // Each request has its own catch. Without them, one rejection would reject Promise.all and the
  // other answer would be lost with it.
  const [webhook, mappings] = await Promise.all([
    client.webhookStatus(adminBridgeDeps, botId).catch(() => null),
    client.mappings(adminBridgeDeps, botId).catch(() => null),
  ]);
  // webhookError has three cases: no answer gives the fixed text, a refusal gives its own error,
  // and a good answer gives null. Failed mappings become an empty list, so the panel can still be
  // drawn.
  return {
    webhook: webhook?.ok ? parseTelegramWebhookStatus(webhook.body) : null,
    webhookError: webhook ? (webhook.ok ? null : webhook.error) : "Webhook status unavailable.",
    mappings: mappings?.ok ? parseTelegramChatMappings(mappings.body, channelId) : [],
  };
}

interface TelegramBridgePanelProps {
  bot: TelegramBot;
  channelId: string;
  agents: readonly AgentChoice[];
}

/** One bot, in one channel. */
export function TelegramBridgePanel({ bot, channelId, agents }: TelegramBridgePanelProps) {
  const loaded = useLoaded({ botId: bot.id, channelId }, loadPanel);
  useLooksAgain(() => void loaded.reload({ quiet: true }));
  // The parts get no reload of their own; it reaches them through the actions.
  const actions = useBridgeActions(loaded.reload);
  const { running, run } = actions;
  const isActive = bot.status === "active";
  // Null stands for both not loaded yet and not readable. In the second case the panel shows
  // webhookError in place of the notice's text, but the dot still takes the notice's tone.
  const notice = telegramWebhookNotice(loaded.value?.webhook ?? null);
  // The button for this is offered unless the webhook is known to be registered. With an
  // unreadable status webhook is null, so the check gives undefined and the button appears. An
  // inactive bot keeps it disabled.
  const connect = () =>
    run(
      "connect",
      () => client.connect(adminBridgeDeps, bot.id),
      () => "Webhook registered.",
    );
  return (
    <>
      <BotLine name={`@${bot.username}`} agentName={bot.defaultAgentName} status={bot.status} />
      {loaded.value ? (
        <div className="tie" data-testid="telegram-webhook">
          <span className={`mark ${DOT_TONES[notice.tone]}`}>
            <span className="dot" />
          </span>
          <span className="grow">{loaded.value.webhookError ?? notice.text}</span>
          {!loaded.value.webhook?.registered && (
            <Button
              small
              busy={running === "connect"}
              disabled={!isActive || actions.isHeldUp("connect")}
              onClick={connect}
            >
              Connect
            </Button>
          )}
        </div>
      ) : (
        <Bones count={1} />
      )}
      <h3 className="joins-group">Chats in this channel</h3>
      {loaded.value && <Chats bot={bot} mappings={loaded.value.mappings} actions={actions} />}
      <MapChat bot={bot} channelId={channelId} agents={agents} actions={actions} />
      <LinkAccount bot={bot} actions={actions} />
    </>
  );
}

/**
 * The keys must cover the tones that telegramWebhookNotice can return. Standing below the
 * component is fine, as it is read on render, after the module has run.
 */
const DOT_TONES = { ok: "tone-ok", warn: "tone-attention", unknown: "faint" };

interface PanelPartProps {
  bot: TelegramBot;
  actions: BridgeActions;
}

/**
 * Falls back to the raw mode, so a value the list does not know still shows.
 */
const modeLabel = (mode: string) => TELEGRAM_SYNC_MODES.find(({ value }) => value === mode)?.label ?? mode;

function Chats({ bot, mappings, actions }: PanelPartProps & { mappings: TelegramChatMapping[] }) {
  if (mappings.length === 0) return <p className="joins-text faint">No Telegram chat is mapped here yet.</p>;
  // A row is named by its chat's name or else its chat id. Tests go to the chat id, but removal
  // needs the mapping's id, since it is the mapping that is deleted and not the chat.
  return (
    <ul>
      {mappings.map(({ id, chatId, chatName, syncMode, agentName }) => (
        <RoomLine
          key={id}
          id={id}
          icon={MessageSquare}
          name={chatName ?? chatId}
          actions={actions}
          sendTest={() => client.test(adminBridgeDeps, bot.id, chatId)}
          remove={() => client.unmap(adminBridgeDeps, bot.id, id)}
        >
          {modeLabel(syncMode)}
          {agentName && (
            <>
              {" · "}
              <span className="mono">{agentName}</span>
            </>
          )}
        </RoomLine>
      ))}
    </ul>
  );
}

/**
 * Takes both types from the panel's own props, so a change there reaches the form as well.
 */
type MapChatProps = PanelPartProps & Pick<TelegramBridgePanelProps, "channelId" | "agents">;

function MapChat({ bot, channelId, agents, actions }: MapChatProps) {
  // Kept whole, and not just taken apart, because map needs its clear later on.
  const draft = useRoomDraft(bot.id, channelId, TELEGRAM_SYNC_MODES);
  const { room: chatId, name, agentId, syncMode, field, change } = draft;
  // The gate for submitting: map does not check the id again and relies on MapRoom to honour
  // canMap.
  const canMap = isTelegramChatId(chatId);
  const map = () => {
    // Empty choices become undefined instead of empty strings. With room " -1001234567890 ", no
    // name and the agent choice "", which stands for the default agent, what is left is the
    // trimmed chat id, the channel and the sync mode.
    const mapping = {
      telegramChatId: chatId.trim(),
      telegramChatName: name.trim() || undefined,
      qorChannelId: channelId,
      agentId: agentId || undefined,
      syncMode,
    };
    void actions.run(
      "map",
      () => client.map(adminBridgeDeps, bot.id, mapping),
      () => {
        // Cleared from the callback, so the input stays in the form while the request is still
        // running.
        draft.clear();
        return "Chat mapped to this channel.";
      },
    );
  };
  return (
    <MapRoom
      testId="telegram-map"
      title="Map a Telegram chat"
      about={`Add @${bot.username} to the Telegram group, then enter the group’s chat id (groups look like -100…).`}
      submitLabel="Map chat"
      canMap={canMap}
      actions={actions}
      onMap={map}
    >
      <Labelled label="Chat id">
        <Field placeholder="-1001234567890" {...field("room")} />
      </Labelled>
      <Labelled label="Name (optional)">
        <Field placeholder="Ops group" {...field("name")} />
      </Labelled>
      <Labelled label="Agent">
        <Select
          options={[
            { value: "", label: "The bot’s default agent" },
            ...agents.map((agent) => ({ value: agent.id, label: agent.name })),
          ]}
          value={agentId}
          onChange={(next) => change({ agentId: next })}
        />
      </Labelled>
      <Labelled label="Direction">
        <Select options={TELEGRAM_SYNC_MODES} value={syncMode} onChange={(next) => change({ syncMode: next })} />
      </Labelled>
    </MapRoom>
  );
}

/** For the user's own account, whatever rights they have here. */
function LinkAccount({ bot, actions }: PanelPartProps) {
  // Kept apart from the loaded value, so a reload of the panel's data does not take away a code
  // the user is about to send.
  const [instruction, setInstruction] = useState("");
  const { running } = actions;
  // Uses the user's deps although the rest of the panel acts as administrator: the code has to
  // belong to the person who clicks.
  const link = () =>
    actions.run(
      "link",
      () => client.linkCode(userBridgeDeps, bot.id),
      (body) => {
        const code = parseTelegramLinkCode(body);
        // An answer without a readable code also clears the earlier instruction, so an old code
        // does not stand beside the message that none came.
        setInstruction(code?.instruction ?? "");
        return code ? "Link code created." : NO_LINK_CODE_TEXT;
      },
    );
  // The panel's one ActionStatus stands in this row, and because the actions are shared it serves
  // connecting and mapping too, not just linking.
  return (
    <div className="tie">
      <Button
        kind="quiet"
        small
        flush
        busy={running === "link"}
        disabled={bot.status !== "active" || actions.isHeldUp("link")}
        onClick={link}
      >
        Link my Telegram account
      </Button>
      {instruction && (
        <span className="mono grow joins-instruction" data-testid="telegram-link-instruction">
          {instruction}
        </span>
      )}
      <ActionStatus actions={actions} />
    </div>
  );
}
