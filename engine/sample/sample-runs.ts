/*
 * Fills an engine with runs for the sample: runs behind messages that are already stored, bare
 * runs for pending approvals and questions, and some with a plan, files or an error. A run starts
 * as the defaults of sampleRun, gets its own fields spread over them, and usually goes to addRun,
 * which works out the times of its steps and its end. Agents, messages, approvals and questions
 * have to be in the engine before fillRuns is called, because whatever it cannot find there is
 * skipped silently.
 */
import type { Message } from "../channels/messages";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import type { Phase, PlanStep, Run, RunStep } from "../runs/run";
import { idOf, momentOf } from "./moments";

/** A finished run without anything in it. */
export const sampleRun = (agent: Agent, id: string, createdAt: string): Run => ({
  id,
  agent_id: agent.id,
  agent_name: agent.name,
  execution_type: "channel",
  status: "completed",
  started_by: null,
  channel_id: null,
  conversation_id: null,
  input_text: "",
  created_at: createdAt,
  last_activity_at: createdAt,
  total_steps: 0,
  tokens_input: 5200,
  tokens_output: 640,
  plan: [],
  criteria: [],
});

/**
 * The third member is spread over a step's defaults in addRun, so it can replace any of them, even
 * the id, status or phase.
 */
type Call = [tool: string, seconds: number, more?: Partial<RunStep>];

/** Stores a run with its steps, one after the other. */
export function addRun(engine: Engine, run: Run, calls: Call[]): void {
  // A moving clock in milliseconds. The first step begins two seconds after the run was created.
  let at = Date.parse(run.created_at) + 2000;
  // The callback moves the clock on as it goes, so the calls have to be listed in the order in
  // which they happened.
  const steps = calls.map(([tool, seconds, more], index): RunStep => {
    const step: RunStep = {
      id: `${run.id}-${index + 1}`,
      kind: "step",
      step_number: index + 1,
      step_type: "tool_call",
      tool_name: tool,
      status: "success",
      phase: "researching",
      at: new Date(at).toISOString(),
      duration_ms: seconds * 1000,
      tokens: { input: 420, output: 60 },
      ...more,
    };
    // A pause of 1.5 seconds follows each call. With calls of 2 and 3 seconds, the steps begin 2
    // and 5.5 seconds after the run's creation, and the clock ends at 10 seconds.
    at += seconds * 1000 + 1500;
    return step;
  });
  // Includes the pause after the last call. Without any calls it is two seconds after the
  // creation.
  const end = new Date(at).toISOString();
  // The run is saved before its steps. A completed, failed or canceled run also gets completed_at;
  // for another status the condition is false, and spreading false adds no field.
  engine.runs.save({
    ...run,
    total_steps: steps.length,
    last_activity_at: end,
    ...((run.status === "completed" || run.status === "failed" || run.status === "canceled") && { completed_at: end }),
  });
  for (const step of steps) engine.runs.saveStep(run, step);
}

/** What stood behind the messages of agents in the sample's channels. */
const behindMessages: Record<string, [input: string, calls: Call[]]> = {
  trc_sample_alert_rules: [
    "Alerts by text message, not by e-mail, from 22:00 on",
    [
      ["query_growers", 2],
      ["change_alerts", 3, { phase: "editing", tool_args: { channel: "sms", from: "22:00" } }],
    ],
  ],
  trc_sample_night: ["Which stations were wrong at four?", [["compare_neighbours", 4]]],
  trc_sample_calls: [
    "Who wants to be called instead of texted?",
    [
      ["query_growers", 2],
      ["read_notes", 5],
      ["change_alerts", 2, { phase: "editing", tool_args: { growers: ["Kessel", "Thiesen", "Vandeputte"] } }],
    ],
  ],
  trc_sample_build_421: [
    "Build 4.2.1 and run all tests",
    [
      ["fetch_sources", 6],
      ["build_image", 74, { phase: "editing" }],
      ["run_tests", 38, { phase: "testing", output_text: '{"passed":208,"failed":0}' }],
      ["compare_sizes", 2],
    ],
  ],
  trc_sample_prices: [
    "What do 40 probes cost, and who can deliver by next week?",
    [
      ["find_prices", 7],
      ["ask_delivery_dates", 9],
    ],
  ],
  trc_sample_shields: [
    "Order 40 radiation shields",
    [["create_purchase_order", 3, { phase: "editing", tool_args: { quantity: 40, item: "radiation shields" } }]],
  ],
};

/**
 * The keys of behindMessages double as run ids and as the trace_id in a message's metadata, which
 * is how a run finds its channel and its agent. Change such an id in both places, or the run is
 * left out.
 */
export function fillRuns(engine: Engine, now: number): void {
  for (const [id, [input, calls]] of Object.entries(behindMessages)) {
    const message = engine.store.get<Message>(
      "SELECT * FROM messages WHERE json_extract(metadata, '$.trace_id') = ?",
      id,
    );
    const agent = message && engine.agents.find(message.author_id);
    if (!message || !agent) continue;
    // Counts back from the message so that the run is over before its answer appears. Calls of 2
    // and 3 seconds give 5 + 4 + 5 = 14 seconds, while addRun uses up 10 of them, so the run ends
    // 4 seconds before the message.
    const took = calls.reduce((sum, [, seconds]) => sum + seconds + 2, 5);
    const createdAt = new Date(Date.parse(message.created_at) - took * 1000).toISOString();
    const run = { ...sampleRun(agent, id, createdAt), channel_id: message.channel_id, input_text: input };
    addRun(engine, run, calls);
  }
  // Comes after the loop, so that a run saved there is found by its id and not replaced by a bare
  // one.
  leaveStanding(engine);
  loadOffsetTable(engine, momentOf("1d 22:00", now));
  failAndStop(engine, now);
}

/** The runs behind what still waits for a person in the channels. */
function leaveStanding(engine: Engine): void {
  const { agents, runs, turns } = engine;
  // Brings approvals and questions into one shape, so that the loop below can treat them alike.
  // The names id, agentId and createdAt are taken out there; the remaining fields have to be named
  // as in Run, since they are spread into it.
  const standing = [
    ...turns.approvals.pending().map((approval) => ({
      id: approval.trace_id,
      agentId: approval.agent_id,
      createdAt: approval.created_at,
      status: "waiting" as const,
      input_text: approval.message ?? approval.tool_name,
      started_by: approval.principal_id,
      channel_id: approval.channel_id,
    })),
    ...turns.questions.list().map((question) => ({
      id: question.traceId,
      agentId: question.agentId,
      createdAt: question.createdAt,
      status: "awaiting_input" as const,
      input_text: question.payload.title,
      started_by: question.startedBy,
      channel_id: question.channelId,
    })),
  ];
  for (const { id, agentId, createdAt, ...fields } of standing) {
    // Saved without addRun, so such a run has no steps, no completed_at, and a last activity equal
    // to its creation.
    const agent = agents.find(agentId);
    // Questions of older workspaces know no run.
    if (agent && id && !runs.get(id)) runs.save({ ...sampleRun(agent, id, createdAt), ...fields });
  }
}

/**
 * The calls of the night run, grouped by phase. Their order is the order of the steps, and a phase
 * may come back later in the list.
 */
const phases: [Phase, Call[]][] = [
  [
    "planning",
    [
      ["read_offset_table", 9],
      ["list_stations", 42],
    ],
  ],
  ["editing", [["save_tables", 8]]],
  ["editing", [["load_offset_table", 126, { tool_args: { station: 14, version: 8 } }]]],
  ["verification", [["compare_neighbours", 41]]],
  [
    "editing",
    [["load_offset_table", 692, { tool_args: { stations: [17, 22, 23, 26, 27, 30, 34, 35, 38], version: 8 } }]],
  ],
  ["editing", [["load_offset_table", 170, { tool_args: { station: 31, version: 8 }, status: "failed" }]]],
  ["editing", [["send_message", 1, { tool_args: { to: "tomasz", about: "station 31" } }]]],
  ["verification", [["compare_neighbours", 10]]],
];

/**
 * The seconds become the start and end of a plan step. They are kept by hand close to those of the
 * calls in phases, such as 126, 41, 692 and 170, so change both together.
 */
const plan: [title: string, status: PlanStep["status"], seconds: number][] = [
  ["Back up the old tables", "done", 8.4],
  ["Load the table on station 14 and wait for its first reading", "done", 126],
  ["Compare station 14 with its neighbours", "done", 41],
  ["Load the table on the other ten", "done", 692],
  ["Load station 31 again", "failed", 170],
  ["Tell Tomasz about station 31", "done", 0.94],
  ["Put the old tables back", "skipped", 0],
];

/**
 * The offset is added to each station's value: 0 leaves -2.9 for station 14, and 0.4 makes it
 * -2.5.
 */
const table = (offset: number) =>
  `station,offset,valid_from\n14,${-2.9 + offset},22:00\n17,${-2.7 + offset},22:00\n22,${-2.3 + offset},22:00\n23,${-1.8 + offset},22:00\n`;

/** A night's work with a plan, criteria that are not all met, and three files. */
function loadOffsetTable(engine: Engine, createdAt: string): void {
  const agent = engine.agents.find("almanac");
  if (!agent) return;
  const id = "trc_7Hq2mVx09Kd4";
  const conversation = { execution_type: "chat", started_by: idOf("jonas") } as const;
  // The plan begins at 55 seconds, just after the two planning calls: in addRun they take 2 + 9 +
  // 1.5 + 42 = 54.5 seconds.
  let at = Date.parse(createdAt) + 55_000;
  // Plan steps follow each other without a pause, so their times run close to those of the tool
  // calls but are not equal to them. The second one starts at 55 + 8.4 = 63.4 seconds.
  const steps = plan.map(([title, status, seconds], index): PlanStep => {
    const started_at = new Date(at).toISOString();
    at += seconds * 1000;
    const step = { step_number: index + 1, title, status };
    // A skipped step never began, so it gets neither times nor a duration.
    return status === "skipped"
      ? step
      : { ...step, started_at, ended_at: new Date(at).toISOString(), duration_ms: seconds * 1000 };
  });
  addRun(
    engine,
    {
      ...sampleRun(agent, id, createdAt),
      ...conversation,
      goal: "Load offset table v8 on the 11 stations that read too warm",
      input_text: "Make me a table with new offsets and have it loaded tonight. Tomasz should know.",
      plan: steps,
      criteria: [
        {
          idx: 0,
          criterion: "All 11 stations use table v8",
          status: "unmet",
          note: "Station 31 did not answer after its restart",
        },
        { idx: 1, criterion: "No station was off the air for more than three minutes", status: "met" },
        { idx: 2, criterion: "The ten others read within 0.3 °C of their row", status: "met" },
        { idx: 3, criterion: "They still do after the first night", status: "pending" },
      ],
    },
    phases.flatMap(([phase, calls]) => calls.map(([tool, seconds, more]): Call => [tool, seconds, { phase, ...more }])),
  );
  const file = { ownerId: idOf("jonas"), agentId: agent.id, traceId: id, createdAt };
  const files = [
    { id: "art_offsets_v7", title: "Offset table", kind: "csv", content: table(0.4) },
    { id: "art_offsets_v8", title: "Offset table", kind: "csv", content: table(0) },
    {
      id: "art_station_31",
      title: "What happened at station 31",
      kind: "markdown",
      content: `# Station 31

It took the new table and restarted, but sent nothing for 170 seconds. I stopped there.

- Battery: 3.4 V, low but enough
- Last reading: 4.1 °C
- The old table is still on its card

**Somebody should look at the antenna.** It sits below the snow line, like that of station 29.
`,
    },
  ] as const;
  // The content is taken out of the literal because it is stored as bytes; owner, agent, run and
  // creation time are the same for all three files.
  for (const { content, ...made } of files) engine.artifacts.add({ ...file, ...made, content: Buffer.from(content) });
}

/** One run that failed, and one that was stopped before it was known how its call ended. */
function failAndStop(engine: Engine, now: number): void {
  // Both agents are needed: if one is missing, neither run is written.
  const [porter, dispatch] = [engine.agents.find("porter"), engine.agents.find("dispatch")];
  if (!porter || !dispatch) return;
  const begunBy = (key: string) => ({ execution_type: "chat", started_by: idOf(key) }) as const;
  addRun(
    engine,
    {
      ...sampleRun(porter, "trc_sample_basket", momentOf("4h", now)),
      ...begunBy("jonas"),
      status: "failed",
      input_text: "Put 40 probes into the basket, but don’t order yet.",
      error: "The shop closed the basket after ten minutes.",
    },
    [
      ["find_prices", 6],
      ["browser_open", 12, { phase: "browser" }],
      ["browser_click", 31, { phase: "browser", status: "failed" }],
    ],
  );
  // The id of the second call replaces the one that addRun would build, trc_sample_stopped-2. It
  // has to equal the tool_call_id of the pending effect, or the two can no longer be matched.
  addRun(
    engine,
    {
      ...sampleRun(dispatch, "trc_sample_stopped", momentOf("5h", now)),
      ...begunBy("jonas"),
      status: "canceled",
      end_reason: "client_aborted",
      input_text: "Text Herr Kessel that I call him at noon.",
      effects: { pending: [{ tool: "send_sms", tool_call_id: "call_sample_sms" }], settlements: [] },
    },
    [
      ["query_growers", 2],
      ["send_sms", 4, { id: "call_sample_sms", phase: "editing", status: "failed" }],
    ],
  );
}
