/*
 * Sets up two boards, fills one with tasks and tells a small story around a firmware update.
 * fillBoards creates the tasks from a table of short rows and keeps them in a map by number. It
 * then clears the notifications that creating them left behind and passes the map to
 * talkAboutFirmware, which adds comments, agent runs and notifications for jonas. The task numbers
 * link the two halves, and they also decide how old each task is.
 */
import type { Column, Task } from "../boards/task";
import { newId } from "../core/ids";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import { dateIn, idOf, momentOf } from "./moments";
import { addRun, sampleRun } from "./sample-runs";

/**
 * Both boards share these columns. Tasks are created with a status and no column, and each status
 * used in `tasks` has one column that maps to it: "blocked", for example, belongs to "Waiting
 * outside".
 */
const columns: Column[] = [
  { id: "col_next", name: "Next", position: 0, mapsToStatus: "todo" },
  { id: "col_work", name: "In work", position: 1, color: "blue", wipLimit: 3, mapsToStatus: "in_progress" },
  { id: "col_waiting", name: "Waiting outside", position: 2, color: "red", mapsToStatus: "blocked" },
  { id: "col_review", name: "Review", position: 3, color: "yellow", wipLimit: 4, mapsToStatus: "review" },
  { id: "col_done", name: "Done", position: 4, color: "green", mapsToStatus: "done" },
];

interface SampleTask extends Partial<Pick<Task, "description" | "labels" | "priority" | "storyPoints">> {
  /** A person's key or an agent's slug. */
  by?: string;
  /**
   * Looked up in the same way as `by`, so an agent's slug works here too; without it the task has
   * no owner.
   */
  owner?: string;
  /** Days from now. */
  due?: number;
}

const row = (key: number, status: string, title: string, more: SampleTask = {}) => ({ key, status, title, ...more });

/**
 * The order of the rows does not matter, as fillBoards sorts them by number, but each number has
 * to be unique. 205, 207, 214 and 216 are looked up again in talkAboutFirmware, which leaves out
 * what it does not find without an error.
 */
const tasks = [
  row(231, "todo", "Print mounting plates for the steep rows", { by: "wim", storyPoints: 2, labels: ["workshop"] }),
  row(226, "todo", "Temperaturkompensationstabellenaktualisierung for stations from before 2023", {
    by: "solder",
    owner: "tomasz",
    priority: "high",
    storyPoints: 3,
    labels: ["firmware", "calibration", "legacy"],
  }),
  row(229, "todo", "Move the antennas that sit below the snow line", {
    owner: "wim",
    priority: "low",
    storyPoints: 5,
    labels: ["hardware"],
  }),
  row(224, "todo", "Ask the insurer what hail does to the cover", { by: "leila", priority: null }),
  row(220, "todo", "Draft the spring letter to growers", {
    by: "almanac",
    owner: "jonas",
    storyPoints: 2,
    labels: ["growers"],
  }),
  row(234, "todo", "Price list for next season", { owner: "jonas", priority: "low", storyPoints: 2 }),
  row(214, "in_progress", "Install firmware 4.2.2 on the 11 stations that read too warm", {
    by: "solder",
    owner: "jonas",
    due: 0,
    priority: "urgent",
    storyPoints: 5,
    labels: ["firmware"],
    description: `Eleven stations restarted after the last update and read the offset before the sensor is warm. 4.2.2 waits 40 s.

- Over the air, three at a time
- Roll back when a station misses two readings
- Station 14 first, somebody is standing next to it`,
  }),
  row(216, "in_progress", "Compare every station with its neighbours at 04:00", {
    by: "almanac",
    owner: "jonas",
    priority: "high",
    storyPoints: 3,
    labels: ["data"],
  }),
  row(209, "in_progress", "Moselle north slope: walk the rows and mark 24 sites", {
    by: "maximiliane",
    due: 15,
    storyPoints: 8,
    labels: ["rollout"],
  }),
  row(218, "in_progress", "Tell the 14 growers who got a wrong reading", {
    by: "dispatch",
    owner: "ines",
    due: 0,
    priority: "urgent",
    storyPoints: 2,
    labels: ["growers"],
  }),
  row(217, "blocked", "Find out why station 22, Sonnenuhr, has been silent for days", {
    by: "wim",
    owner: "jonas",
    due: 2,
    priority: "high",
    storyPoints: 2,
    labels: ["hardware"],
  }),
  row(198, "blocked", "Second supplier for the battery holders", {
    by: "stockroom",
    owner: "piet",
    due: 4,
    storyPoints: 3,
    labels: ["suppliers"],
  }),
  row(211, "review", "Read the offset only once the sensor is warm", {
    by: "tomasz",
    owner: "jonas",
    due: 0,
    priority: "urgent",
    storyPoints: 3,
    labels: ["firmware"],
  }),
  row(207, "review", "Night alert in three languages", {
    by: "ines",
    owner: "jonas",
    due: 1,
    storyPoints: 2,
    labels: ["growers"],
  }),
  row(213, "review", "Charge the van’s spare batteries from the roof panel", {
    by: "wim",
    priority: "low",
    storyPoints: 2,
    labels: ["workshop"],
  }),
  row(205, "done", "Write down what the last update changed", {
    by: "almanac",
    owner: "jonas",
    priority: "high",
    storyPoints: 2,
    labels: ["firmware"],
  }),
  row(203, "done", "Order 40 radiation shields", { by: "stockroom", owner: "piet", labels: ["suppliers"] }),
  row(199, "done", "Renew the weather data licence", { by: "leila", storyPoints: 2 }),
  row(196, "done", "List the spare parts that travel with the van", {
    by: "wim",
    priority: "low",
    storyPoints: 2,
    labels: ["workshop"],
  }),
  row(190, "done", "Field guide: how to read a station by hand", {
    by: "ines",
    priority: null,
    storyPoints: 2,
    labels: ["growers"],
  }),
  row(193, "todo", "Send the tax office last year’s mileage", { by: "jonas", due: -2 }),
  row(230, "in_progress", "Agree with Leila who answers the phone on frost nights", { by: "jonas", due: 6 }),
];

export function fillBoards(engine: Engine, now: number): void {
  const { agents, boards, people } = engine;
  const jonas = people.byId(idOf("jonas")) ?? null;
  const board = { id: "board_field_season", name: "Field season", columns };
  boards.boards.put("", board, "0");
  // Stays empty: all tasks go to the field board.
  boards.boards.put("", { id: "board_office", name: "Office", columns }, "1");
  // Agents go first, and what is no agent is taken for a person without a check: "solder" gives
  // agt_solder, "wim" gives usr_wim, and a misspelt slug would give the id of a user who does not
  // exist.
  const memberId = (key?: string) => (key ? (agents.find(key)?.id ?? idOf(key)) : null);
  const made = new Map<number, Task>();
  for (const { key, status, title, by, owner, due, ...task } of tasks.toSorted((one, other) => one.key - other.key)) {
    // Day and minute come from the number, and among these rows a higher number is younger. 214
    // gives round(26 / 5) + 1 = 6 and 214 % 60 = 34, so "6d 09:34". Keep numbers at 240 or below,
    // so that the count of days stays at least 1.
    const createdAt = momentOf(`${Math.round((240 - key) / 5) + 1}d 09:${key % 60 < 10 ? "0" : ""}${key % 60}`, now);
    // `due` is compared with undefined because 0 is a real value, today, and -2 means two days
    // ago. Done tasks get a later updatedAt: 205 and 203 an hour ago, those up to 200 three days
    // ago at 15:00. The others keep the time of their creation.
    made.set(
      key,
      boards.create(
        { title, status, boardId: board.id, assignedAgentId: memberId(by), ownerId: memberId(owner) },
        jonas,
        {
          ...task,
          taskKey: `TASK-${key}`,
          dueDate: due === undefined ? null : dateIn(due, now),
          createdAt,
          updatedAt: status === "done" ? momentOf(key > 200 ? "1h" : "3d 15:00", now) : createdAt,
        },
      ),
    );
  }
  // Making them is no news to anybody.
  engine.store.run("DELETE FROM records WHERE kind = 'board_notification'");
  // Only after the DELETE, which would otherwise take away the notifications written here too.
  talkAboutFirmware(engine, made, now);
}

function talkAboutFirmware(engine: Engine, made: Map<number, Task>, now: number): void {
  const { agents, boards, people } = engine;
  const install = made.get(214);
  const solder = agents.find("solder");
  // Ends the whole story, the runs and notifications of the other tasks included.
  if (!install || !solder) return;
  // People are given by key, agents as objects. A key that is no person, like "crewline", makes a
  // system comment signed Crewline, so "solder" as a string would not be shown as Solder's.
  const say = (by: string | Agent, at: string, content: string) => {
    const author = typeof by === "string" ? people.byId(idOf(by)) : by;
    boards.comment(
      install,
      {
        authorId: author?.id ?? null,
        authorName: author?.name ?? "Crewline",
        authorType: typeof by === "string" ? (author ? "human" : "system") : "agent",
        content,
        parentId: null,
      },
      momentOf(at, now),
    );
  };
  const mention = ({ id, name }: Agent) => `@[agent:${id}|${name}]`;
  say("tomasz", "50m", `${mention(solder)} take station 14 first.`);
  say("crewline", "49m", `**@${solder.name}** picked this up.`);
  // The log has 41 s between boot and reading the offset, in line with the wait of 40 s in the
  // task's description.
  say(
    solder,
    "42m",
    `Station 14 is on 4.2.2 and reads what the thermometer reads:

\`\`\`
08:36:02  boot    fw 4.2.2
08:36:43  offset  table v7 read
08:36:44  temp    3.4  row 3.5
\`\`\``,
  );
  say("ines", "40m", "Confirmed, I am holding it.");

  // Does nothing when the task or the agent is missing. The values of sampleRun come first and are
  // then overridden, so that the run counts as a task run started by tomasz.
  const runOn = (key: number, slug: string, id: string, at: string, calls: Parameters<typeof addRun>[2]) => {
    const [task, agent] = [made.get(key), agents.find(slug)];
    if (!task || !agent) return;
    const run = {
      ...sampleRun(agent, id, momentOf(at, now)),
      execution_type: "task",
      started_by: idOf("tomasz"),
    } as const;
    addRun(engine, { ...run, task_id: task.id, input_text: task.title }, calls);
  };
  // Starts at "49m", when Crewline says that Solder picked the task up, and so before the report
  // at "42m".
  runOn(214, "solder", "run_61d90c77", "49m", [
    ["back_up_tables", 8, { phase: "editing" }],
    ["install_firmware", 190, { phase: "editing", tool_args: { station: 14, version: "4.2.2" } }],
    ["read_station", 3, { phase: "verification" }],
  ]);
  runOn(216, "almanac", "run_61c2e09d", "1d 04:05", [["compare_neighbours", 26]]);
  runOn(205, "almanac", "run_5be07a41", "1d 17:02", [
    ["read_firmware_log", 14],
    ["write_file", 40, { phase: "editing", tool_args: { path: "what-4.2.1-changed.md" } }],
  ]);

  const [night, done] = [made.get(207), made.get(205)];
  // Times and texts repeat what is told elsewhere: "42m" is Solder's comment, "1h" the updatedAt
  // of the done task 205. The last value is the new status, which goes into the metadata; a
  // comment has none.
  const notes = [
    [
      install,
      "comment",
      `${solder.name}: Station 14 is on 4.2.2 and reads what the thermometer reads.`,
      "42m",
      undefined,
    ],
    [night, "status_change", "Ines Haverkamp moved it.", "28m", "review"],
    [done, "status_change", "Almanac moved it.", "1h", "done"],
  ] as const;
  for (const [task, type, message, at, to] of notes)
    if (task)
      boards.notifications.put(
        idOf("jonas"),
        {
          ...{ id: newId("note"), type, title: task.title, message, taskId: task.id, isRead: false },
          createdAt: momentOf(at, now),
          metadata: to ? { to } : {},
        },
        momentOf(at, now),
      );
}
