/*
 * Turns the table of sample missions into stored missions, with the runs, files, questions and
 * approvals that their tasks imply. For each entry, missionOf finds the board tasks by number,
 * withFile adds what a task has left behind, and waitFor opens a request for work that is held up
 * by an answer. The finished mission is kept, and its board tasks are then marked with its id. The
 * board, the people and the agents have to be filled before this runs, because tasks that are not
 * found are left out. Two repeating missions follow at the end.
 */
import { randomUUID } from "node:crypto";
import { installation, supplierQuestion } from "../agents/scripts/mission-tasks";
import { ensureHome } from "../chats/home-conversation";
import type { Engine } from "../engine";
import type { Mission, MissionTask, Phase, Wait } from "../missions/mission";
import type { Person } from "../people/people";
import { idOf, momentOf } from "./moments";
import { addRun, sampleRun } from "./sample-runs";

interface SampleTask extends Partial<MissionTask> {
  /** The number of its task on the boards. */
  on: number;
  /** A file that its run has left. */
  left?: [title: string, content: string];
}

interface SampleMission {
  /**
   * Read by momentOf, and used as the creation time of the mission, its constraints and its files.
   */
  at: string;
  /**
   * A title containing "supplier" places the mission in the other agent's conversation, so
   * rewording it can move the mission.
   */
  title: string;
  goal: string;
  phase: Phase;
  /** What has to hold in the end, each with the tasks that serve it. */
  criteria?: [text: string, ...tasks: SampleTask[]][];
  /**
   * Numbered from 0 in the order given here.
   */
  constraints?: string[];
  /**
   * Stored as the mission's operator_summary, and empty if left out.
   */
  summary?: string;
  evidence?: string[];
}

/**
 * A task marked this way is in work but waits for no agent, so missionOf opens no request for it.
 */
const byPerson = { state: "working", by_person: true } as const;
const isDone = { state: "done" } as const;

/**
 * Task numbers must exist on the boards. An empty "since" in a blocker is filled in by missionOf,
 * so the value here never reaches the stored mission.
 */
const missions: SampleMission[] = [
  {
    at: "3d 09:12",
    title: "Fix the warm readings after firmware 4.2.1",
    goal: "Every station reports the temperature in the row to within half a degree again, before the next clear night. Growers who got a wrong reading hear it from us first.",
    phase: "working",
    criteria: [
      [
        "The cause is known and written down",
        {
          on: 205,
          ...isDone,
          runs: ["run_5be07a41"],
          left: [
            "what-4.2.1-changed.md",
            "The offset table is read 3 s after boot. The sensor needs 40 s to reach the temperature of the air.\n\nStations that did not restart since the update are right for now and drift at their next restart.\n",
          ],
        },
      ],
      ["Firmware 4.2.2 reads the offset only once the sensor is warm", { on: 211, ...byPerson }],
      ["All 38 stations read within 0.5 °C of the thermometer in the row", { on: 214, capability: "firmware" }],
      [
        "Station 22 answers",
        {
          on: 217,
          state: "blocked",
          blocker: {
            ...{ code: "device_offline", category: "hardware", since: "", owner: { role: "field_engineer" } },
            reason: "Station 22, Sonnenuhr, last read 3.1 V, so its battery may simply be empty.",
          },
        },
      ],
    ],
    constraints: [
      "No more than three stations at a time, never between 02:00 and 07:00",
      "A person reads every text to a grower before it goes out",
    ],
  },
  {
    at: "2d 14:03",
    title: "Find a second supplier for the battery holders",
    goal: "Somebody besides Feldmann & Lohse can deliver battery holders within a week.",
    phase: "working",
    criteria: [["A second supplier has delivered once", { on: 198, capability: "purchasing" }]],
  },
  {
    at: "6d 10:20",
    title: "Moselle north slope: 24 stations standing and reporting before the first clear night in May",
    goal: "All 24 stations of the north slope stand, report, and agree with their neighbours.",
    phase: "working",
    criteria: [["24 sites are marked in the rows", { on: 209, ...byPerson }]],
  },
  {
    at: "4d 11:40",
    title: "Know by heart what travels with the van",
    goal: "Whoever drives out has every spare part with them, and knows where it lies.",
    phase: "working",
    criteria: [
      [
        "Every spare part is listed",
        {
          on: 196,
          ...isDone,
          left: ["van.md", "- 4 probes\n- 2 radiation shields\n- 3 batteries, charged\n- the short mast\n"],
        },
      ],
    ],
  },
  {
    at: "8d 09:05",
    title: "Tell every grower which station is theirs",
    goal: "Each grower knows the number of the station in their row.",
    phase: "working",
    criteria: [
      [
        "Every grower has a letter",
        {
          on: 220,
          state: "blocked",
          blocker: {
            ...{ code: "list_missing", category: "data", since: "", owner: { role: "you" } },
            reason: "Two growers have neither an e-mail address nor a street.",
          },
        },
      ],
    ],
  },
  {
    at: "9d 16:30",
    title: "Field guide, second edition",
    goal: "The field guide explains the new stations as well.",
    phase: "paused",
  },
  {
    at: "1d 08:15",
    title: "Compare three ways to send an SMS abroad",
    goal: "We know what a text to a Dutch and to a French number costs, and how long it takes.",
    phase: "queued",
  },
  {
    at: "16d 09:00",
    title: "Have enough radiation shields for the season",
    goal: "Every station that goes up in spring has its shield.",
    phase: "completed",
    criteria: [
      [
        "40 shields are ordered",
        {
          on: 203,
          ...isDone,
          left: ["order-2229.md", "40 radiation shields, Brennecke Feinblech, here on Thursday.\n"],
        },
      ],
    ],
    summary: "40 shields lie in the workshop, six more than we need.",
    evidence: ["Delivery note 2229, counted by Piet"],
  },
  {
    at: "20d 13:00",
    title: "Move the order archive out of the old shop",
    goal: "Orders from before the move can be found in the new archive.",
    phase: "cancelled",
  },
  {
    at: "24d 13:00",
    title: "Read the stations of the old network",
    goal: "The twelve stations of the old network report once more.",
    phase: "failed",
  },
];

/** Missions in every state, and two that repeat. */
export function fillMissions(engine: Engine, now: number): void {
  // The owner and both agents are needed: one agent for the home conversation, the other for the
  // supplier mission. If one is missing, nothing is stored, not even the repeats.
  const owner = engine.people.byId(idOf("jonas"));
  const [ossen, porter] = [engine.agents.find("ossen-orchestrator"), engine.agents.find("porter")];
  if (!owner || !ossen || !porter) return;
  const home = ensureHome(engine, owner.id, ossen.id);
  // At most one conversation is asked for. If there is none, the supplier mission goes into the
  // home conversation like the rest.
  const [withPorter] = engine.conversations.list(porter.id, { userId: owner.id, limit: 1 });
  for (const sample of missions) {
    const isPorters = sample.title.includes("supplier");
    const mission = missionOf(engine, sample, owner, (isPorters && withPorter?.id) || home, now);
    engine.missions.keep(mission);
    // The link runs both ways: the mission holds its tasks, and each board record gets the
    // mission's id. json_set changes that one field and leaves the rest of the record as it is.
    for (const { id } of mission.tasks)
      engine.store.run(
        "UPDATE records SET data = json_set(data, '$.missionId', ?) WHERE kind = 'board_task' AND id = ?",
        mission.id,
        id,
      );
  }
  fillRepeats(engine, owner, home);
}

/**
 * Besides building the mission, this writes to the engine: withFile and waitFor store runs, files
 * and requests on the way. What is left in "sample" after the destructuring is title, goal and
 * phase.
 */
function missionOf(
  engine: Engine,
  { at, criteria = [], constraints = [], summary = "", evidence = [], ...sample }: SampleMission,
  owner: Person,
  conversationId: string,
  now: number,
): Mission {
  const created_at = momentOf(at, now);
  // Tasks of all criteria end up in one flat list, and each remembers its criterion by position.
  // "Station 22 answers" is the fourth, so its task gets "c4", the same id that the criteria below
  // are given.
  const tasks = criteria.flatMap(([text, ...own], index) =>
    own.flatMap(({ on, left, ...task }): MissionTask[] => {
      // A number that is not on the boards drops the task, while its criterion stays in the
      // mission.
      const id = engine.boards.task(`TASK-${on}`)?.id;
      if (!id) return [];
      // Later spreads win: defaults first, then what the sample says, then the blocker with a real
      // time. For a task without a blocker the last spread adds nothing. The empty runs array is
      // made anew for each task, which matters because waitFor pushes into it.
      const made: MissionTask = {
        ...{ id, capability: "research", acceptance_criteria: [text], criterion: `c${index + 1}` },
        ...{ state: "working", runs: [], settled: [] },
        ...task,
        ...(task.blocker && { blocker: { ...task.blocker, since: momentOf("1d 04:12", now) } }),
      };
      return [left ? withFile(engine, made, left, owner, created_at) : made];
    }),
  );
  // With the table above this picks two tasks, 214 and 198. The other working ones are in a
  // person's hands, and the rest are done or blocked.
  const waits = tasks.flatMap((task) =>
    task.state === "working" && !task.by_person ? waitFor(engine, task, owner, now) : [],
  );
  // A mission without tasks gets plan revision 0 and no reason. The time of the update is that of
  // the first wait, so the firmware mission was last touched 38 minutes ago, and a mission without
  // waits when it was created.
  return {
    ...sample,
    ...{ id: randomUUID(), owner_id: owner.id, conversation_id: conversationId, created_at },
    ...{ revision: 2, event_seq: 2, answered: [], runner: null, trace_id: null },
    plan: { revision: tasks.length ? 1 : 0, reason: tasks.length ? "a task for each success criterion" : null },
    criteria: criteria.map(([text], index) => ({ id: `c${index + 1}`, text, requires_artifact: true })),
    constraints: constraints.map((text, seq) => ({ seq, kind: "constraint", text, created_at })),
    tasks,
    waits,
    operator_summary: summary,
    evidence,
    updated_at: waits[0]?.asked_at ?? created_at,
  };
}

/** The run behind a finished task, with the file that it left. */
function withFile(
  engine: Engine,
  task: MissionTask,
  [title, text]: [string, string],
  owner: Person,
  createdAt: string,
): MissionTask {
  // Without this agent the task comes back unchanged, with neither run nor file.
  const agent = engine.agents.find("almanac");
  if (!agent) return task;
  // Task 205 names its run, so only the file is added to it. Tasks 196 and 203 name none and get a
  // run whose id ends in the last eight characters of the task's id.
  const [known] = task.runs;
  const traceId = known ?? `run_sample_${task.id.slice(-8)}`;
  if (!known) {
    const run = { ...sampleRun(agent, traceId, createdAt), execution_type: "task", started_by: owner.id } as const;
    addRun(engine, { ...run, task_id: task.id, input_text: title }, [["write_file", 12, { phase: "editing" }]]);
  }
  const file = { title, kind: "markdown", content: Buffer.from(text), createdAt } as const;
  engine.artifacts.add({ ...file, ownerId: owner.id, agentId: agent.id, traceId });
  // The file and the task both point at the run through this id. A new object is returned, so the
  // arrays in the sample table stay untouched.
  return { ...task, runs: [traceId] };
}

/** What a task waits for: leave to install firmware, or the choice of a supplier. */
function waitFor(engine: Engine, task: MissionTask, owner: Person, now: number): Wait[] {
  // Any capability other than "firmware" takes the supplier's path, including the default that
  // missionOf sets.
  const isInstallation = task.capability === "firmware";
  const agent = engine.agents.find(isInstallation ? "solder" : "porter");
  if (!agent) return [];
  const asked_at = momentOf(isInstallation ? "38m" : "2h", now);
  const run_id = `run_sample_${task.id.slice(-8)}`;
  // The run's status has to fit what is asked: "waiting" goes with an approval, "awaiting_input"
  // with a question.
  const status = isInstallation ? "waiting" : "awaiting_input";
  const run = { ...sampleRun(agent, run_id, asked_at), execution_type: "task", started_by: owner.id, status } as const;
  engine.runs.save({ ...run, task_id: task.id, input_text: engine.boards.task(task.id)?.title ?? "" });
  // Changes the task in place. It is the same object that missionOf puts into the mission, so the
  // run shows up there too.
  task.runs.push(run_id);
  const wait = { id: randomUUID(), task_id: task.id, run_id, asked_at };
  if (!isInstallation) {
    // The question is asked under the wait's own id, which ties the answer to this wait.
    engine.decisions.ask(engine.boards.taskOrRefuse(task.id), agent, supplierQuestion, wait.id);
    return [{ ...wait, question: supplierQuestion.title, asked: supplierQuestion }];
  }
  // The request belongs to the task alone, so the channel, thread and conversation stay null.
  const place = { channelId: null, parentId: null, conversationId: null, taskId: task.id };
  // Dated back to the moment of asking. The limit of 7 * 24 * 60 = 10,080 minutes is one week,
  // which keeps the request open after the start.
  const approval = engine.turns.approvals.request(
    { agent, startedBy: owner.id, ...place, traceId: run_id },
    "deploy_firmware",
    installation,
    "call_sample_install",
    { createdAt: Date.parse(asked_at), minutes: 7 * 24 * 60 },
  );
  return [{ ...wait, question: approval.message ?? "", approval_id: approval.id }];
}

function fillRepeats({ missions }: Engine, owner: Person, conversation_id: string): void {
  const timezone = "Europe/Berlin";
  missions.repeats.add(
    owner,
    {
      conversation_id,
      title: "Station health, what broke and what will",
      goal: "Know which stations will not get through the week: weak battery, silent for a day, or half a degree off.",
      success_criteria: ["Every station is listed once"],
    },
    { schedule_kind: "daily", schedule_value: "07:00", timezone, weekdays: "1" },
    null,
  );
  // Added like the first one and then paused by the id that add returns, so the sample shows one
  // active and one paused repeat.
  const reorder = missions.repeats.add(
    owner,
    {
      conversation_id,
      title: "Reorder what the workshop is short of",
      goal: "Nothing that the workshop needs is used up.",
    },
    { schedule_kind: "daily", schedule_value: "16:30", timezone, weekdays: "1,2,3,4,5" },
    "purchasing",
  );
  missions.repeats.pause(reorder);
}
