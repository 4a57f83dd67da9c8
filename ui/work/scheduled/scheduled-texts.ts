/*
 * Turns the raw fields of tasks, runs and previews into the labels, tones, sentences and order
 * that the user sees. One function reduces a task to a single state, on which the sorting relies,
 * and another does the same for a run and decides whether it is worth an alert. Codes missing from
 * the tables still get a readable text. Times pass through a small cache of formatters, the one
 * thing kept between calls.
 */
import { parseEngineTime, type Tone, timeText } from "@core";
import { scheduleLabel } from "../../agents";
import type { ScheduledRun, ScheduledTask, ScheduledTaskPreview } from "./scheduled-records";

export interface ScheduledTaskState {
  state: "active" | "cancelled" | "auto-paused" | "done" | "paused";
  label: string;
  tone: Tone | undefined;
  detail: string | null;
}

const spaced = (word: string) => word.replaceAll("_", " ");

export function scheduledTaskState(task: ScheduledTask): ScheduledTaskState {
  const { disabled_reason: reason } = task;
  // The order of the checks decides. An enabled task is active whatever reason is left on it, and
  // a one-off task that ran and was then deleted shows as deleted, not as done.
  if (task.enabled) return { state: "active", label: "Active", tone: "ok", detail: null };
  if (reason === "cancelled_by_user")
    return {
      ...{ state: "cancelled", label: "Deleted", tone: undefined },
      detail: "You deleted this task. The history is kept.",
    };
  if (reason === "failure_streak")
    return {
      ...{ state: "auto-paused", label: "Paused after failures", tone: "danger" },
      detail: "It failed several times in a row, so it was paused. Resume it once the cause is fixed.",
    };
  // A last run alone is not enough: with a next run still set, the disabled task counts as paused.
  if (task.schedule_kind === "once" && task.last_run_at && !task.next_run_at)
    return { state: "done", label: "Done", tone: undefined, detail: "A one-off task that has already run." };
  return { state: "paused", label: "Paused", tone: "attention", detail: reason && `Paused (${spaced(reason)}).` };
}

/**
 * The three resting states share a rank, so among them only the creation time counts.
 */
const ORDER: Record<ScheduledTaskState["state"], number> = {
  active: 0,
  paused: 1,
  "auto-paused": 1,
  done: 1,
  cancelled: 2,
};

/** What runs first, what was deleted last; the newest of each first. */
export const sortScheduledTasks = (tasks: readonly ScheduledTask[]): ScheduledTask[] =>
  [...tasks].sort((one, other) => {
    const byState = ORDER[scheduledTaskState(one).state] - ORDER[scheduledTaskState(other).state];
    // Compared as text, which gives the order in time as long as the dates are written alike:
    // "2026-02" comes before "2026-01". A task without a date becomes "" and goes last in its
    // rank.
    const [created, otherCreated] = [one.created_at ?? "", other.created_at ?? ""];
    return byState || (created < otherCreated ? 1 : created > otherCreated ? -1 : 0);
  });

export interface ScheduledRunOutcome {
  label: string;
  tone: Tone | undefined;
  detail: string;
  /** Whether the user is told of it. */
  alert: boolean;
}

/**
 * Functions, so that a text is built only for the outcome at hand. This also lets them use
 * reasonOf, which is defined further down and read only when one is called.
 */
const OUTCOMES: Record<string, (run: ScheduledRun) => [label: string, tone: Tone | undefined, detail: string]> = {
  succeeded: () => ["Succeeded", "ok", "The run finished."],
  failed: (run) => ["Failed", "danger", `The run failed.${reasonOf(run)}`],
  waiting: (run) => [
    "Waiting for you",
    "attention",
    `The agent paused and needs your input or approval.${reasonOf(run)}`,
  ],
  unknown: (run) => [
    "Outcome unknown",
    "attention",
    `QOR could not confirm whether this run happened. It was not retried, because it may have already acted. Check the destination before running it again.${reasonOf(run)}`,
  ],
  blocked: (run) => [
    "Blocked",
    "attention",
    `The run was not started.${reasonOf(run) || " A spend or policy limit blocked it."} The schedule moves on to the next occurrence.`,
  ],
  skipped: (run) => [
    "Skipped",
    undefined,
    `This occurrence was skipped (for example a missed catch-up).${reasonOf(run)}`,
  ],
  interrupted: (run) => [
    "Interrupted",
    "attention",
    run.acted_outward
      ? `The run was interrupted after it had already acted outside QOR, so it will not be rerun.${reasonOf(run)}`
      : `The run was interrupted before it finished.${reasonOf(run)}`,
  ],
};

/**
 * Starts with a space so that it can follow a sentence directly. It is empty without a reason, and
 * "blocked" uses that to put in a general explanation.
 */
const reasonOf = ({ reason }: ScheduledRun) => (reason ? ` Reason: ${reason}` : "");

const UNDER_WAY: Record<string, [label: string, detail: string]> = {
  retryable: ["Retrying", "The first attempt did not start; QOR will retry."],
  claimed: ["Starting", "The run is being started."],
};

export function scheduledRunOutcome(run: ScheduledRun): ScheduledRunOutcome {
  const { outcome, status } = run;
  // An outcome takes precedence over the status, which is read only while there is none.
  if (outcome) {
    // The own-property check keeps a word such as "constructor" from finding something that every
    // object inherits.
    const known = Object.hasOwn(OUTCOMES, outcome) ? OUTCOMES[outcome] : undefined;
    const [label, tone, detail] = known?.(run) ?? [outcome, undefined, `Reported outcome: ${outcome}.${reasonOf(run)}`];
    return { label, tone, detail, alert: outcome !== "skipped" };
  }
  // An end without an outcome: it has to alert here, or the user would not hear that the run was
  // given up.
  if (status === "dead_letter") {
    const detail = `The run could not be started and was given up.${reasonOf(run)}`;
    return { label: "Failed", tone: "danger", detail, alert: true };
  }
  // A status that is not in the table makes the left side false, and the run is described as
  // running.
  const [label, detail] = (Object.hasOwn(UNDER_WAY, status) && UNDER_WAY[status]) || [
    "Running",
    "The run is in progress.",
  ];
  return { label, tone: "working", detail, alert: false };
}

const HOLDS: Record<string, string> = {
  unknown_not_rerun: "QOR could not confirm the run started, so it was not retried.",
  owner_needed: "It needs you before it can continue.",
  final: "The run reached a final state.",
};

/**
 * A missing cause stays null; one that is not in the table, say "quota_reached", reads "Held:
 * quota reached."
 */
export const holdCauseText = (cause: string | null): string | null =>
  cause && (Object.hasOwn(HOLDS, cause) ? (HOLDS[cause] ?? null) : `Held: ${spaced(cause)}.`);

export function deliveryText(status: string | null): string | null {
  if (!status) return null;
  if (status === "delivered") return "Result delivered.";
  // The prefix "skipped:" has 8 characters, so "skipped:no_channel" leaves "no channel" in the
  // brackets.
  if (status.startsWith("skipped:")) return `Result not delivered (${spaced(status.slice(8))}).`;
  return `Delivery: ${status}.`;
}

/** When a run was over, or was due; 0 for no time. */
export const runAlertTime = ({ finished_at, completed_at, scheduled_for }: ScheduledRun): number =>
  parseEngineTime(finished_at ?? completed_at ?? scheduled_for) ?? 0;

export function scheduledTaskTitle({ prompt, goal, mode }: ScheduledTask): string {
  // The goal stands in only for a prompt that is null or undefined; an empty prompt leaves no line
  // and ends as "Scheduled task".
  const lines = (prompt ?? goal ?? "").split("\n").map((line) => line.trim());
  const line = lines.find(Boolean) ?? "Scheduled task";
  // 61 characters and three dots make 64, the longest title before any "Reminder: ". A line of
  // exactly 64 stays whole.
  const title = line.length > 64 ? `${line.slice(0, 61)}...` : line;
  return mode === "notify" ? `Reminder: ${title}` : title;
}

const TIME: Intl.DateTimeFormatOptions = { month: "short", day: "numeric", hour: "numeric", minute: "2-digit" };
const formats = new Map<string | undefined, Intl.DateTimeFormat>();

/** Of a zone that nobody knows, the device's takes the place. */
function formatFor(zone: string | undefined): Intl.DateTimeFormat {
  const known = formats.get(zone);
  if (known) return known;
  let format: Intl.DateTimeFormat;
  try {
    // Throws a RangeError for an unknown zone; undefined is allowed and means the zone of the
    // device.
    format = new Intl.DateTimeFormat("en-US", { ...TIME, timeZone: zone });
  } catch {
    format = new Intl.DateTimeFormat("en-US", TIME);
  }
  // The substitute is stored under the unknown zone too, so the failing attempt is made once per
  // zone.
  formats.set(zone, format);
  return format;
}

/** "Jun 10, 9:00 AM"; empty for no time. */
export const formatScheduleTime = (time: string | null, zone?: string): string => timeText(formatFor(zone), time);

export function scheduleIntervalLabel(minutes: number): string {
  // Written as a negation so that NaN is caught as well, for instance from a schedule value that
  // is not a number.
  if (!(minutes > 0 && Number.isFinite(minutes))) return "Repeats";
  // Days come before hours because 1440 also divides by 60. So 2880 gives "Every 2 days" and 120
  // "Every 2 hours", while 90 fits neither and stays "Every 90 min".
  if (minutes % 1440 === 0) return minutes === 1440 ? "Every day" : `Every ${minutes / 1440} days`;
  if (minutes % 60 === 0) return minutes === 60 ? "Every hour" : `Every ${minutes / 60} hours`;
  return `Every ${minutes} min`;
}

type Schedule = Pick<ScheduledTask, "schedule_kind" | "schedule_value" | "timezone" | "weekdays">;

export function scheduledTaskScheduleLabel(schedule: Schedule): string {
  const { schedule_kind: kind, schedule_value: value, timezone } = schedule;
  if (kind === "once") return `Once, ${formatScheduleTime(value, timezone)} (${timezone})`;
  if (kind === "interval") return scheduleIntervalLabel(Number(value));
  return scheduleLabel(schedule, new Date().getTimezoneOffset());
}

export function previewTimingLabel({ runAt, intervalMinutes, cron, timezone }: ScheduledTaskPreview): string {
  // The first timing that is set wins: a single time, then an interval, then the cron text; with
  // none of them the label is empty.
  if (runAt) return `Once at ${formatScheduleTime(runAt, timezone)}`;
  if (intervalMinutes) return scheduleIntervalLabel(intervalMinutes);
  return cron ? `Cron ${cron}` : "";
}
