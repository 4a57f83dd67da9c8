/*
 * Shows the Slack channels that one bot joins to this channel, and lets an administrator test,
 * remove or add them. SlackBridgePanel loads the mappings and makes one actions object, which the
 * rows, the form and the status line share. Rows and form hand their requests to it and do not
 * reload by themselves. The form keeps its input in a draft and sends it once a Slack channel id
 * can be read from it.
 */
import { Bones, Field, Labelled, Select, useLoaded, useLooksAgain } from "@core";
import { Hash } from "lucide-react";
import { ActionStatus, BotLine, MapRoom, RoomLine } from "./bridge-lines";
import { adminBridgeDeps } from "./bridge-request";
import {
  parseSlackChannelId,
  parseSlackChannelMappings,
  SLACK_SYNC_MODES,
  type SlackBot,
  type SlackChannelMapping,
} from "./slack";
import { slackBotsClient as client } from "./slack-bots-client";
import { type BridgeActions, useBridgeActions } from "./use-bridge-actions";
import { useRoomDraft } from "./use-room-draft";

/**
 * The server answers for the whole bot, and the parser narrows that to this channel. A rejected or
 * refused request gives an empty list, so the result is an array in every case.
 */
async function loadMappings({ botId, channelId }: { botId: string; channelId: string }) {
  const result = await client.mappings(adminBridgeDeps, botId).catch(() => null);
  return result?.ok ? parseSlackChannelMappings(result.body, channelId) : [];
}

interface SlackBridgePanelProps {
  bot: SlackBot;
  channelId: string;
}

/** One workspace's bot, in one channel. */
export function SlackBridgePanel({ bot, channelId }: SlackBridgePanelProps) {
  const loaded = useLoaded({ botId: bot.id, channelId }, loadMappings);
  useLooksAgain(() => void loaded.reload({ quiet: true }));
  // The reload goes in here because Channels and MapChannel know nothing of how the mappings were
  // loaded.
  const actions = useBridgeActions(loaded.reload);
  return (
    <>
      <BotLine name={bot.workspace} agentName={bot.agentName} status={bot.status}>
        <ActionStatus actions={actions} />
      </BotLine>
      <h3 className="joins-group">Slack channels in this channel</h3>
      {loaded.value ? <Channels bot={bot} mappings={loaded.value} actions={actions} /> : <Bones count={1} />}
      <MapChannel bot={bot} channelId={channelId} actions={actions} />
    </>
  );
}

interface PanelPartProps {
  bot: SlackBot;
  actions: BridgeActions;
}

/**
 * A mode outside the list is shown as it came: "slack_to_qor" reads "Slack → this channel", while
 * an unknown "mirror" stays "mirror".
 */
const modeLabel = (mode: string) => SLACK_SYNC_MODES.find(({ value }) => value === mode)?.label ?? mode;

function Channels({ bot, mappings, actions }: PanelPartProps & { mappings: SlackChannelMapping[] }) {
  if (mappings.length === 0) return <p className="joins-text faint">No Slack channel is mapped here yet.</p>;
  return (
    <ul>
      {mappings.map(({ id, slackChannelId, slackChannelName, syncMode }) => {
        // A mapping without a name shows its id instead, as in "#C0123ABCD".
        const name = `#${slackChannelName ?? slackChannelId}`;
        // Two ids are in play: the mapping's own id is the key and names what to remove, while the
        // Slack channel id says where the test message goes.
        return (
          <RoomLine
            key={id}
            id={id}
            icon={Hash}
            name={name}
            actions={actions}
            sendTest={() => client.test(adminBridgeDeps, bot.id, slackChannelId)}
            remove={() => client.unmap(adminBridgeDeps, bot.id, id)}
          >
            {modeLabel(syncMode)}
          </RoomLine>
        );
      })}
    </ul>
  );
}

function MapChannel({ bot, channelId, actions }: PanelPartProps & { channelId: string }) {
  // The draft calls its main text "room"; here it may hold a whole link or a bare id, hence the
  // other name.
  const { room: link, name, syncMode, field, change, clear } = useRoomDraft(bot.id, channelId, SLACK_SYNC_MODES);
  // Read anew on each render, so the submit button and the error text follow the typing. Null
  // means that nothing usable has been entered.
  const slackChannelId = parseSlackChannelId(link);
  const map = () => {
    if (!slackChannelId) return;
    // One leading # is taken off because Channels puts its own in front: " #ops " is sent as "ops"
    // and shown as "#ops". A blank name becomes undefined, and the row then falls back to the id.
    const slackChannelName = name.trim() ? name.trim().replace(/^#/, "") : undefined;
    void actions.run(
      "map",
      () =>
        client.map(adminBridgeDeps, bot.id, { slackChannelId, slackChannelName, qorChannelId: channelId, syncMode }),
      () => {
        // Clearing belongs in this callback and not after the call to run, which is not awaited:
        // there it would wipe the input while the request is still under way.
        clear();
        return "Slack channel mapped to this channel.";
      },
    );
  };
  // An untouched field is no error. Spaces alone are, since the comparison is made on the
  // untrimmed text.
  const isUnreadable = link !== "" && !slackChannelId;
  return (
    <MapRoom
      testId="slack-map"
      title="Map a Slack channel"
      about="Invite the bot to the Slack channel, then paste the channel link (or its id, C… / G…)."
      submitLabel="Map channel"
      canMap={slackChannelId !== null}
      actions={actions}
      onMap={map}
    >
      <Labelled
        label="Channel link or id"
        error={isUnreadable ? "That does not look like a Slack channel link or id." : null}
      >
        <Field placeholder="https://team.chat.example/archives/C0123ABCD" {...field("room")} />
      </Labelled>
      <Labelled label="Name (optional)">
        <Field placeholder="ops" {...field("name")} />
      </Labelled>
      <Labelled label="Direction">
        <Select options={SLACK_SYNC_MODES} value={syncMode} onChange={(next) => change({ syncMode: next })} />
      </Labelled>
    </MapRoom>
  );
}
