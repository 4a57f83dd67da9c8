/*
 * Writes one person's sample projects and agent conversations. fillChats stores the projects first
 * and remembers their new ids by name, because the conversations that follow look up their project
 * by that name. The person has to exist beforehand, and so do the agents: without the person
 * nothing is written, and entries of an unknown agent are passed over. Message times are counted
 * back from the end of each conversation.
 */
import { projectFiles, projectRecords } from "../chats/projects";
import { newId } from "../core/ids";
import type { Engine } from "../engine";
import { idOf, momentOf } from "./moments";

interface SampleChat {
  /**
   * The slug by which the agent is looked up, not its id.
   */
  agent: string;
  title: string;
  /**
   * The moment of the last message; the earlier ones are counted back from it.
   */
  at: string;
  /**
   * Has to match a `name` in `projects` exactly. Otherwise the lookup yields undefined and the
   * conversation is created without a project.
   */
  project?: string;
  isUnread?: true;
  isPinned?: true;
  /** What the person and the agent say in turn, the person first. */
  talk: string[];
}

/** The first person's own conversations. */
const chats: SampleChat[] = [
  {
    agent: "almanac",
    title: "Offsets after firmware 4.2.1",
    at: "3h",
    isPinned: true,
    talk: [
      "Which stations read too warm last night? By how much?",
      `**11 of 38 stations read too warm**, by 1.9 °C on average. All eleven restarted after the last update and read their table before the sensor was warm.

| 04:00 today | Station | In the row | New offset |
|---|--:|--:|--:|
| 14 Kellerweg | 2.1 | −0.8 | −2.9 |
| 17 Hohe Mauer | 1.6 | −1.1 | −2.7 |
| 22 Sonnenuhr, upper terrace | 1.9 | −0.4 | −2.3 |`,
      "Make me a table with new offsets and have it loaded tonight. Tomasz should know.",
      "The table is ready: [Offset table](artifact:art_offsets_v8). Ten of eleven stations have it. Station 31 did not answer after its restart, so I stopped there and told Tomasz: [what happened](artifact:art_station_31).",
    ],
  },
  {
    agent: "almanac",
    title: "Frost nights since January",
    at: "2d 11:20",
    isUnread: true,
    talk: [
      "How many frost nights did we have since January, and where was it coldest?",
      "Nineteen. The coldest was 2 February at **17 Hohe Mauer** with −4.0 °C in the row at 06:10.",
    ],
  },
  {
    agent: "almanac",
    title: "Which stations lose power first",
    at: "6d 15:45",
    talk: [
      "Which stations lose power first when the sun stays away?",
      "22, 29 and 31. All three stand in the shade until ten, and their panels are from before 2023.",
    ],
  },
  {
    agent: "almanac",
    title: "What an offset is made of",
    at: "4d 10:05",
    project: "Offset tables",
    talk: [
      "Explain the offset to somebody who sees it for the first time.",
      "The sensor sits in a housing that the sun and its own electronics warm. The offset is what we take away from its reading so that it says what the thermometer in the row says.",
    ],
  },
  {
    agent: "ossen-orchestrator",
    title: "Letter to the growers with warm stations",
    at: "52m",
    talk: [
      "Write to the growers whose stations read too warm, in German and in English, and put both letters into the rollout folder.",
      "Eleven growers are concerned, two of them without an e-mail address. Frost is likely from 03:00 on, so the letter has to go out today. The German one is ready, I translate it now.",
    ],
  },
  {
    agent: "ossen-orchestrator",
    title: "Sensor order for April",
    at: "92m",
    isUnread: true,
    talk: [
      "What do we need before the new stations go up?",
      "40 probes, 24 masts and 11 batteries. @porter compares the prices, I tell you when there is something to decide.",
    ],
  },
  {
    agent: "ossen-orchestrator",
    title: "Trade fair checklist",
    at: "1d 16:30",
    talk: [
      "Make a list of what has to be in the van for the fair.",
      "Two stations, the tall mast, the poster with the frost curve, 200 leaflets, extension leads, and the good coffee.",
    ],
  },
  {
    agent: "porter",
    title: "Probes for the warm stations",
    at: "4h",
    talk: [
      "What do 40 probes cost if they are to be here by Thursday?",
      "**€ 748.00** at Feldmann & Lohse, € 18.70 each. They come on Wednesday if we order before 15:00.",
    ],
  },
  {
    agent: "porter",
    title: "Prices of solar panels",
    at: "5d 09:50",
    talk: [
      "Are the small panels cheaper somewhere else?",
      "Not worth the postage: € 31.20 in place of € 31.90, and three weeks later.",
    ],
  },
];

/**
 * `name` doubles as the key by which conversations find their project, so two projects of the same
 * name would leave only the later id in the map. `file` may be left out, as in the second entry.
 */
const projects = [
  {
    agent: "almanac",
    name: "Offset tables",
    description: "How warm each station reads, and what we take away",
    instructions: "Temperatures with one decimal. Name the street before the number of a station.",
    file: {
      name: "offsets-v8.csv",
      content: "station,offset\n14,-2.9\n17,-2.7\n22,-2.3\n23,-1.8\n",
    },
  },
  { agent: "almanac", name: "Station firmware", description: null, instructions: null },
];

export function fillChats(engine: Engine, now: number): void {
  const { agents, conversations, store } = engine;
  const userId = idOf("jonas");
  if (!engine.people.byId(userId)) return;
  const projectIds = new Map<string, string>();
  // `agent` and `file` are taken out here so that the rest, spread into the record below, holds
  // just the name, description and instructions.
  for (const { agent: slug, file, ...project } of projects) {
    const agent = agents.find(slug);
    if (!agent) continue;
    const id = newId("prj");
    projectIds.set(project.name, id);
    const updated_at = momentOf("4d 10:00", now);
    // Filed under person and agent together, so the projects that one person has with different
    // agents stay apart.
    projectRecords(store).put(`${userId}.${agent.id}`, {
      ...{ id, ...project, user_id: userId, agent_id: agent.id, settings: null, status: "active", updated_at },
    });
    // The size is counted in bytes, not characters, which differ as soon as the text holds
    // something like “°”. The sample file is plain ASCII, so its 47 characters give 47 bytes.
    if (file)
      projectFiles(store).put(id, {
        ...{ id: newId("pfile"), ...file, file_type: "csv", enabled: 1, created_at: updated_at },
        size_bytes: Buffer.byteLength(file.content),
      });
  }
  for (const { agent: slug, title, at, talk, project, isUnread, isPinned } of chats) {
    const agent = agents.find(slug);
    if (!agent) continue;
    const end = Date.parse(momentOf(at, now));
    // Messages stand 70 seconds apart and the last falls exactly on `end`. In a talk of four,
    // index 0 gets end − 3 × 70 s, that is 210 seconds earlier, and index 3 gets `end` itself.
    const timeOf = (index: number) => new Date(end - (talk.length - 1 - index) * 70_000).toISOString();
    // Created at the time of its first message, so no message is older than its conversation.
    const { id } = conversations.create({
      userId,
      agentId: agent.id,
      projectId: project && projectIds.get(project),
      title,
      createdAt: timeOf(0),
    });
    // The role follows from the position alone: even entries are the person's, odd ones the
    // agent's. Two entries in a row by the same speaker would therefore put the second in the
    // wrong mouth.
    for (const [index, content] of talk.entries())
      conversations.keep(id, {
        id: newId("msg"),
        role: index % 2 ? "assistant" : "user",
        content,
        created_at: timeOf(index),
      });
    if (isUnread) conversations.change(id, "unread", 1);
    // Pinned is a value of `status`, not a flag of its own like `unread`, so setting it replaces
    // the status the conversation had.
    if (isPinned) conversations.change(id, "status", "pinned");
  }
}
