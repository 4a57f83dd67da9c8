/*
 * Gives one person a set of scheduled tasks together with what happened at their earlier times.
 * fillSchedules takes the list that schedulesAt builds around the given moment and hands its
 * entries to add, which stores the task first and then a record for each past time. Where an agent
 * worked at that time, add also writes a run through addRun and links it to the record by
 * trace_id. Nothing is written when the owner is not in the engine.
 */
import { newId } from "../core/ids";
import type { Engine } from "../engine";
import type { Run } from "../runs/run";
import { nextTime } from "../schedules/schedule";
import { type ScheduledRun, type ScheduledTask, scheduledRuns, scheduledTasks } from "../schedules/scheduled-task";
import { idOf, momentOf } from "./moments";
import { addRun, sampleRun } from "./sample-runs";

/**
 * Outcomes that are not listed here, such as "succeeded", become "completed" in add.
 */
const runStatuses: Partial<Record<string, Run["status"]>> = { failed: "failed", interrupted: "canceled" };

/** The machine's: the sample's other times are its, too. */
const zone = new Intl.DateTimeFormat().resolvedOptions().timeZone || "UTC";

/**
 * The time is in the notation of momentOf, such as "1d 06:00". The third member is spread last
 * over the stored record and so wins over its defaults.
 */
type Past = [at: string, outcome: NonNullable<ScheduledRun["outcome"]>, more?: Partial<ScheduledRun>];

/**
 * fields is spread last over the task, so it also wins over values that add has worked out, such
 * as next_run_at. past has to run from the oldest to the latest, because add takes the last entry
 * for last_run_at.
 */
interface SampleSchedule {
  agent: string;
  prompt: string;
  kind: ScheduledTask["schedule_kind"];
  value: string;
  fields?: Partial<ScheduledTask>;
  past?: Past[];
}

const archiveFault = "The station archive did not answer for 60 seconds.";
/**
 * Shared by the failed entries; it replaces the default reason of null and the default
 * attempt_count of 1.
 */
const failed = { reason: archiveFault, attempt_count: 3 };

const schedulesAt = (now: number): SampleSchedule[] => [
  {
    agent: "almanac",
    prompt: "Keep a night watch over all stations. Tell me when one of them stops answering.",
    kind: "interval",
    value: "720",
    // It begins at once, so that there is a run to watch.
    fields: { next_run_at: new Date(now).toISOString() },
    past: [["1d 19:00", "succeeded"]],
  },
  {
    agent: "almanac",
    prompt:
      "Compare last night's readings with their neighbours. Name every station that is off by more than half a degree, and say since when. Nobody gets a text before 08:00.",
    kind: "daily",
    value: "06:00",
    fields: { last_error: archiveFault },
    past: [
      ["8d 06:00", "succeeded"],
      ["7d 06:00", "interrupted", { reason: "The engine was stopped." }],
      ["6d 06:00", "succeeded"],
      ["5d 06:00", "skipped", { reason: "The run before it was still going on." }],
      ["4d 06:00", "succeeded"],
      ["3d 06:00", "succeeded"],
      ["2d 06:00", "succeeded"],
      ["1d 06:00", "failed", failed],
    ],
  },
  {
    agent: "scribe",
    prompt: "Write down what changed on the stations this week",
    kind: "daily",
    value: "16:00",
    fields: { weekdays: "5" },
  },
  {
    agent: "dispatch",
    prompt: "Call Herr Kessel before he hears it from a machine",
    kind: "once",
    value: new Date(now + 26 * 60 * 60_000).toISOString(),
    fields: { mode: "notify" },
  },
  {
    agent: "almanac",
    prompt: "Collect the night lows of the north slope",
    kind: "daily",
    value: "07:15",
    fields: { enabled: false },
    past: [["9d 07:15", "succeeded"]],
  },
  {
    agent: "stockroom",
    prompt: "Fetch the Temperaturkompensationstabellenaktualisierung from the maker of the probes",
    kind: "interval",
    value: "60",
    fields: { enabled: false, disabled_reason: "failure_streak", last_error: archiveFault },
    past: [
      ["4d 10:00", "failed", failed],
      ["4d 11:00", "failed", failed],
      ["4d 12:00", "failed", failed],
    ],
  },
  {
    agent: "dispatch",
    prompt: "Bring the van keys back",
    kind: "once",
    value: momentOf("6d 17:00", now),
    fields: { mode: "notify", enabled: false },
    past: [["6d 17:00", "succeeded"]],
  },
];

/** What agents do by themselves for the person whom newcomers sign in as, with a history. */
export function fillSchedules(engine: Engine, now: number): void {
  const owner = idOf("jonas");
  if (!engine.people.byId(owner)) return;
  // Reversed, so that what stands first in the list is created last. With seven entries, the last
  // one is dated 20 days back and the first 14, all of them before the oldest past time, 9 days
  // back.
  for (const [index, schedule] of schedulesAt(now).reverse().entries())
    add(engine, owner, schedule, new Date(now - (20 - index) * 24 * 60 * 60_000).toISOString(), now);
}

function add(engine: Engine, owner: string, schedule: SampleSchedule, created_at: string, now: number): void {
  const agent = engine.agents.find(schedule.agent);
  if (!agent) return;
  const { kind, value, prompt, fields, past = [] } = schedule;
  // The weekdays are taken from fields already here, because nextTime needs them to work out the
  // next time.
  const when = { schedule_kind: kind, schedule_value: value, timezone: zone, weekdays: fields?.weekdays };
  // A task without an enabled field counts as enabled. A disabled one has no next time.
  const next = fields?.enabled === false ? null : nextTime(when, now);
  const latest = past.at(-1);
  const task: ScheduledTask = {
    ...{ ...when, id: newId("sched"), scope: "personal", mode: "agent", prompt, created_by: owner, created_at },
    ...{ agent_id: agent.id, agent_name: agent.name, agent_slug: agent.slug },
    ...{ enabled: true, disabled_reason: null, last_error: null },
    next_run_at: next === null ? null : new Date(next).toISOString(),
    last_run_at: latest ? momentOf(latest[0], now) : null,
    ...fields,
  };
  scheduledTasks(engine.store).put(owner, task);
  for (const [at, outcome, more] of past) {
    const scheduled_for = momentOf(at, now);
    // A notify task and a skipped time have no run, so their records keep a trace_id of null. The
    // van keys reminder succeeded, yet has none.
    const hasRun = task.mode === "agent" && outcome !== "skipped";
    const trace_id = hasRun ? newId("trc") : null;
    if (trace_id) {
      // "failed" stays failed and gets the error text as well; "interrupted" becomes a canceled
      // run without an error.
      const status = runStatuses[outcome] ?? "completed";
      const run = { ...sampleRun(agent, trace_id, scheduled_for), execution_type: "chat", started_by: owner } as const;
      const error = status === "failed" ? { error: archiveFault } : {};
      // With its single call of 42 seconds the run ends 45.5 seconds after the scheduled time,
      // well before the finished_at of the record, which is four minutes after it.
      addRun(engine, { ...run, ...error, status, input_text: prompt }, [["compare_neighbours", 42]]);
    }
    scheduledRuns(engine.store).put(
      task.id,
      {
        ...{ id: newId("srun"), task_id: task.id, trigger: "schedule", scheduled_for, status: "ended", outcome },
        ...{ reason: null, attempt_count: 1, hold_cause: null, acted_outward: false, trace_id },
        finished_at: new Date(Date.parse(scheduled_for) + 4 * 60_000).toISOString(),
        delivery_status: outcome === "succeeded" ? "delivered" : null,
        ...more,
      },
      scheduled_for,
    );
  }
}
