/*
 * Leaves open matters in the sample workspace, so that several people have something to decide,
 * answer or look at. Approvals, the join request and the talk about the silent station are stamped
 * relative to the `now` handed in, so their ages come out the same whenever the sample is built.
 * The channels, agents and people and one message must exist before, since a lookup that finds
 * nothing throws. The silent station gets a task room of its own, with members, a past talk and
 * read marks, written in that order.
 */
import type { Channel } from "../channels/channels";
import { makeDigest } from "../channels/digests";
import type { Message } from "../channels/messages";
import { postMessage } from "../channels/post-message";
import { openTaskRoom } from "../channels/task-rooms";
import { newId } from "../core/ids";
import { recordsOf } from "../core/records";
import type { Engine } from "../engine";
import type { Person } from "../people/people";

/** What waits for a person in the sample workspace: two decisions, two questions and a request to join. */
export function leaveOpen(engine: Engine, now: number): void {
  const channelOf = (slug: string): Channel => {
    const channel = engine.channels.bySlug(slug);
    if (!channel) throw new Error(`the sample has no channel ${slug}`);
    return channel;
  };
  /** A call or a question that a person's message led to. */
  const askedBy = (key: string, slug: string, agentSlug: string, traceId = newId("trc")) => {
    const agent = engine.agents.find(agentSlug);
    if (!agent) throw new Error(`the sample has no agent ${agentSlug}`);
    // The place is the channel itself, outside any thread or conversation.
    const place = { channelId: channelOf(slug).id, parentId: null, conversationId: null };
    // `tomasz` becomes `usr_tomasz` without a lookup, unlike the agent and the channel, which
    // throw when they are missing.
    return { agent, startedBy: `usr_${key}`, traceId, ...place };
  };
  const { approvals, questions } = engine.turns;

  // In minutes, 10,080 of them, as `minutes` below takes it, whereas `createdAt` is in
  // milliseconds.
  const week = 7 * 24 * 60;
  // The fixed trace id takes the place of the new one that `askedBy` makes by default, so this
  // call has the same trace in every sample.
  approvals.request(
    askedBy("tomasz", "firmware", "solder", "trc_sample_deploy"),
    "deploy_firmware",
    { version: "4.2.2", stations: 11 },
    newId("call"),
    { createdAt: now - 6 * 60_000, minutes: week },
  );
  approvals.request(
    askedBy("ines", "frost-alerts", "dispatch"),
    "send_sms",
    {
      recipients: 14,
      text: "Frost likely tonight. Your station may read up to 3 °C too warm, so please check the thermometer in the row.",
      sender: "Halmwetter",
    },
    newId("call"),
    { createdAt: now - 2 * 60_000, minutes: week },
  );
  questions.ask(askedBy("greta", "field-support", "almanac"), {
    title: "Three growers asked to be called instead of texted. Shall I change that for good?",
    type: "choice",
    options: [
      { value: "good", label: "For good" },
      { value: "may", label: "Only until May" },
    ],
    skippable: true,
  });
  questions.ask(askedBy("leila", "orders", "porter"), {
    title: "Where shall I order the 40 probes?",
    type: "choice",
    options: [
      { value: "Feldmann & Lohse", label: "Feldmann & Lohse, €748", description: "Here on Wednesday" },
      { value: "Brennecke Feinblech", label: "Brennecke Feinblech, €856", description: "Here tomorrow" },
    ],
    allow_custom: true,
  });

  const hiring = channelOf("hiring-field-engineer");
  // Filed under the channel's id, with the person named inside the record.
  recordsOf(engine.store, "join_request").put(hiring.id, {
    id: newId("join"),
    ...{ userId: "usr_emeka", status: "pending", createdAt: new Date(now - 3_600_000).toISOString() },
  });
  openSilentStation(engine, now);
  makeDigest(engine, channelOf("frost-alerts"), 168);
}

/** The room in which people find out why a station is silent. */
function openSilentStation(engine: Engine, now: number): void {
  const { store, channels, people } = engine;
  // The message is found by how its text begins, so whoever rewords it in the sample has to change
  // this pattern too.
  const message = store.get<Message>("SELECT * FROM messages WHERE content LIKE 'Station 22 has not answered%'");
  const origin = message && channels.byId(message.channel_id);
  const [wim, jonas, marit] = ["wim", "jonas", "marit"].map((key) => people.byId(`usr_${key}`));
  if (!message || !origin || !wim || !jonas || !marit) throw new Error("the sample has no silent station");
  // Counts back from `now`, so a larger number is earlier: `at(180)` is three hours ago.
  const at = (minutes: number) => new Date(now - minutes * 60_000).toISOString();
  const name = "Station 22 is silent";
  const channel = openTaskRoom(engine, { origin, message, person: wim, name, createdAt: at(180) });
  // The room opens at 180, the others join at 179 and the first words fall at 178, so nobody
  // speaks in it before all three are members.
  for (const { id } of [jonas, marit]) channels.addMember(channel.id, { id, type: "user", joinedAt: at(179) });
  const talk: [Person, number, string][] = [
    [wim, 178, "Last answer at 04:12, battery at 3.1 V. The panel may sit in the shade of the new mast."],
    [marit, 171, "The grower is back on Thursday. His neighbour has a key for the gate."],
    [wim, 66, "I drive out after lunch with a spare battery and a longer cable."],
  ];
  for (const [person, minutes, content] of talk)
    postMessage(engine, {
      channel,
      author: { id: person.id, type: "user", name: person.name },
      content,
      createdAt: at(minutes),
      isPast: true,
    });
  // The last message is 66 minutes old and the mark 60, so it lies after the whole talk for every
  // member of the room.
  store.run("UPDATE members SET last_read_at = ? WHERE channel_id = ?", at(60), channel.id);
}
