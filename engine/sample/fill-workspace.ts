/*
 * Fills an engine with the sample in two stages. fillTalk runs only while there are no users: it
 * adds people, then agents, then the channels, each through fillChannel, which posts the messages
 * with their files, reactions and pins and sets the read marks last. After that each entry of
 * laterParts runs once, and a record of the kind "sample_part" remembers it. All of them get the
 * same `now`, so that the relative times fit together.
 */
import { type Author, logActivity } from "../channels/activity-log";
import type { Channel } from "../channels/channels";
import { storeFile } from "../channels/file-routes";
import { excerpt } from "../channels/messages";
import { postMessage } from "../channels/post-message";
import { hashPassword } from "../core/passwords";
import { recordsOf } from "../core/records";
import type { Engine } from "../engine";
import { frostAlerts } from "./channel-frost-alerts";
import { fieldChannels } from "./channels-of-the-field";
import { directMessages, officeChannels } from "./channels-of-the-office";
import { idOf, momentOf, withDayNames } from "./moments";
import { fillAccounts } from "./sample-accounts";
import { sampleAgents } from "./sample-agents";
import { fillApps, fillSearchApp, fillToolAgents, fillToolApps } from "./sample-apps";
import { fillBoards } from "./sample-board";
import { fillBridges } from "./sample-bridges";
import { fillChannelWork } from "./sample-channel-work";
import { fillChats } from "./sample-chats";
import { fillConfiguration } from "./sample-configuration";
import { fillConnectors } from "./sample-connectors";
import { fillExternalAgents } from "./sample-external-agents";
import { fillFigures } from "./sample-figures";
import { fillHosting } from "./sample-hosting";
import { fillInitiative } from "./sample-initiative";
import { fillLists } from "./sample-lists";
import type { SampleChannel, SampleMessage } from "./sample-message";
import { fillMissions } from "./sample-missions";
import { samplePeople } from "./sample-people";
import { fillPlanning } from "./sample-planning";
import { fillRuns } from "./sample-runs";
import { fillSchedules } from "./sample-schedules";
import { fillTools } from "./sample-tools";
import { fillWorkflows } from "./sample-workflows";
import { leaveOpen } from "./what-waits";

const day = 24 * 60 * 60 * 1000;

/** What came to the sample after its first release; older workspaces get it at their next start. */
const laterParts: Record<string, (engine: Engine, now: number) => void> = {
  runs: fillRuns,
  figures: fillFigures,
  boards: fillBoards,
  chats: fillChats,
  tools: fillTools,
  connectors: fillConnectors,
  initiative: fillInitiative,
  accounts: fillAccounts,
  schedules: fillSchedules,
  missions: fillMissions,
  planning: fillPlanning,
  hosting: fillHosting,
  apps: fillApps,
  "tool-apps": fillToolApps,
  "tool-agents": fillToolAgents,
  "search-app": fillSearchApp,
  "external-agents": fillExternalAgents,
  configuration: fillConfiguration,
  lists: fillLists,
  bridges: fillBridges,
  "channel-work": fillChannelWork,
  workflows: fillWorkflows,
};

/** Fills an empty engine with a small company that sells weather stations to wine growers, and a week of its talk. */
export async function fillWorkspace(engine: Engine, now = Date.now()): Promise<void> {
  // One user is enough to skip the talk. The parts below still run then, and they build on the
  // people and agents that the talk brings, hence the await.
  if (!engine.store.get("SELECT 1 FROM users LIMIT 1")) await fillTalk(engine, now);
  const filled = recordsOf<{ id: string }>(engine.store, "sample_part");
  // Parts run in the order in which laterParts names them, and some lean on earlier ones:
  // fillToolAgents reads the installs of fillApps and fillToolApps. A new part belongs behind what
  // it needs.
  for (const [id, fill] of Object.entries(laterParts))
    engine.store.write(() => {
      if (filled.get(id)) return;
      fill(engine, now);
      // Marked only after the fill has returned: one that throws stays unmarked and is tried again
      // at the next start. The fills have to be synchronous, or the mark would come before their
      // work is done.
      filled.put("", { id });
    });
}

async function fillTalk(engine: Engine, now: number): Promise<void> {
  // One hash serves all: they share the password that is printed at each start.
  const passwordHash = await hashPassword(engine.secrets.password);
  // People and agents go in before any channel, because authorOf looks them up in the engine: a
  // message posted earlier would get a system author.
  engine.store.write(() => {
    const createdAt = new Date(now - 400 * day).toISOString();
    for (const { key, name, role, status, signsIn } of samplePeople)
      engine.people.add({
        id: idOf(key),
        name,
        email: `${key === "maximiliane" ? "maximiliane.von-oertzen-brandt" : key}@halmwetter.example`,
        role,
        status,
        passwordHash: signsIn ? passwordHash : null,
        createdAt,
      });
    for (const agent of sampleAgents(idOf("jonas"))) engine.agents.save(agent);
    // The position decides the age: frostAlerts is 300 days old, the channel after it 299, and so
    // on. All are younger than the people, who date from 400 days ago.
    for (const [index, channel] of [frostAlerts, ...fieldChannels, ...officeChannels].entries())
      fillChannel(engine, channel, now, new Date(now - (300 - index) * day).toISOString());
    for (const channel of directMessages) fillChannel(engine, channel, now, createdAt);
    // Without a WHERE this holds for everybody: activity up to yesterday at 18:00 lies before the
    // mark, a reaction to a message of "52m" after it.
    engine.store.run("UPDATE users SET activity_read_at = ?", momentOf("1d 18:00", now));
    leaveOpen(engine, now);
  });
}

const isPerson = (key: string): boolean => samplePeople.some((person) => person.key === key);

/**
 * Tries people, then agents, then settles for a system author under the given name: "leila"
 * becomes the user usr_leila, "porter" the agent agt_porter, and "Shop" a system author.
 */
function authorOf(engine: Engine, by: string): Author {
  const person = isPerson(by) ? engine.people.byId(idOf(by)) : undefined;
  if (person) return { id: person.id, type: "user", name: person.name };
  const agent = engine.agents.find(by);
  return agent ? { id: agent.id, type: "agent", name: agent.name } : { id: "system", type: "system", name: by };
}

function fillChannel(engine: Engine, sample: SampleChannel, now: number, createdAt: string): void {
  const { store, channels } = engine;
  // Compares by identity, so a copy of an entry of directMessages would be made an ordinary
  // channel.
  const isDirect = directMessages.includes(sample);
  const [first = "", other = ""] = sample.members;
  const channel = isDirect
    ? channels.directMessage(idOf(first), idOf(other), createdAt)
    : channels.create({
        id: `ch_${sample.slug}`,
        slug: sample.slug,
        name: sample.slug,
        description: sample.topic,
        isPrivate: sample.isPrivate,
        createdBy: idOf(first),
        createdAt,
      });
  if (!isDirect)
    for (const [index, key] of sample.members.entries())
      channels.addMember(channel.id, {
        id: isPerson(key) ? idOf(key) : `agt_${key}`,
        type: isPerson(key) ? "user" : "agent",
        role: index === 0 || key === "jonas" ? "admin" : "member",
        // One after the other, as they are named: the first ones stand in the channel's head.
        joinedAt: new Date(Date.parse(createdAt) + index).toISOString(),
      });

  // Lays threads out flat, each reply with its root beside it. One level only: replies to a reply
  // are not looked at.
  const all = sample.messages.flatMap((message) => [
    { message, root: undefined },
    ...(message.replies ?? []).map((reply) => ({ message: reply, root: message })),
  ]);
  const dated = all.map((entry) => ({ ...entry, createdAt: momentOf(entry.message.at, now) }));
  const ids = new Map<SampleMessage, string>();
  // Oldest first, because a reply finds its parent's id in `ids` only once the root is posted; a
  // reply dated before its root would get no parentId. The ISO strings all have the same form and
  // zone, so comparing them as text orders them by time.
  for (const { message, root, createdAt: at } of dated.sort((one, two) => (one.createdAt < two.createdAt ? -1 : 1))) {
    const author = authorOf(engine, message.by);
    const { file } = message;
    // Stored before the message is posted, since the text ends with a mark that names the
    // attachment.
    const attachment =
      file &&
      storeFile(engine, {
        ...file,
        channelId: channel.id,
        uploader: author,
        content: Buffer.from(file.content),
        createdAt: at,
      });
    const { id } = postMessage(engine, {
      channel,
      author,
      content: withDayNames(message.text, now) + (attachment ? `\n[attachment:${attachment}]` : ""),
      parentId: root && ids.get(root),
      broadcast: message.broadcast,
      metadata: message.metadata,
      createdAt: at,
      isPast: true,
    });
    ids.set(message, id);
    addReactions(engine, channel, id, message, at);
    if (message.pinnedBy) {
      const actor = authorOf(engine, message.pinnedBy);
      store.run("INSERT INTO pins VALUES (?, ?, ?, ?)", id, channel.id, actor.name, at);
      const summary = excerpt(message.text);
      logActivity(engine, channel, { type: "message_pinned", actor, summary, message: { id, parent_id: null }, at });
    }
  }
  // Has to wait until all messages are posted, as it counts back through them.
  leaveUnread(engine, channel.id, sample.unread);
}

function addReactions(
  engine: Engine,
  channel: Channel,
  id: string,
  { reactions = "" }: SampleMessage,
  at: string,
): void {
  // "😂 dagny chiara greta, ☕ wim" gives three rows and one row, but a single activity entry for
  // each emoji, signed by its first person. Without reactions the split yields one empty string,
  // which the filter drops.
  for (const reaction of reactions.split(", ").filter(Boolean)) {
    const [emoji = "", ...people] = reaction.split(" ");
    engine.store.runMany(
      "INSERT INTO reactions VALUES (?, ?, ?, ?)",
      people.map((person) => [id, emoji, idOf(person), at]),
    );
    const actor = authorOf(engine, people[0] ?? "");
    logActivity(engine, channel, {
      type: "reaction_added",
      actor,
      summary: emoji,
      message: { id, parent_id: null },
      at,
    });
  }
}

/** Everybody has read everything but the first person, who has the channel's last messages before them. */
function leaveUnread({ store }: Engine, channelId: string, unread: number): void {
  store.run(
    `UPDATE members SET last_read_at = coalesce((SELECT max(created_at) FROM messages WHERE channel_id = ?), joined_at)
     WHERE channel_id = ?`,
    channelId,
    channelId,
  );
  if (!unread) return;
  // OFFSET skips the messages that are to stay unread, and the mark lands on the next older one.
  // With 4 in the office channel it skips "41m", "52m", "73m" and "75m" and takes lotte's "1d
  // 11:45". If there is no such older message, the mark falls back to joined_at.
  store.run(
    `UPDATE members SET last_read_at = coalesce(
       (SELECT created_at FROM messages WHERE channel_id = :channel AND author_id <> :me AND author_type <> 'system'
        ORDER BY created_at DESC LIMIT 1 OFFSET :unread), joined_at)
     WHERE channel_id = :channel AND member_id = :me`,
    { channel: channelId, me: idOf("jonas"), unread },
  );
}
