/*
 * Holds the rules for ending a task room and for judging it by its runs. `TASK_ROOM_OUTCOMES` is
 * the one table behind the dialog's radios, the labels and the check before closing. For health,
 * `latestTaskRoomRun` picks a run and `taskRoomRunHealth` maps its status to a value with a text
 * of its own. Everything here works on its arguments alone, without requests or state.
 */
import type { TaskRoom, TaskRoomOutcome } from "../../channels";
import type { CrewlineRun } from "../../crewline";

/**
 * Counted after trimming in the check below, but also the `maxLength` of the text field, where
 * outer spaces count.
 */
export const TASK_ROOM_SUMMARY_MAX = 4000;

export interface TaskRoomOutcomeInfo {
  value: TaskRoomOutcome;
  label: string;
  hint: string;
  /** Why this room cannot end so. */
  refusal: (room: TaskRoom) => string | null;
}

const never = () => null;

/**
 * The order matters: radios appear in it, and the first outcome not refused takes the focus.
 */
export const TASK_ROOM_OUTCOMES: readonly TaskRoomOutcomeInfo[] = [
  {
    value: "verified",
    label: "Verified",
    hint: "The linked Crewline run completed and confirms the task.",
    // Looks at the two ids only, the task first, so the reason names the earliest missing step.
    // The run's status is weighed before that, when the panel offers the link.
    refusal({ cwlTaskId, cwlRunId }) {
      if (!cwlTaskId) return "Link a Crewline task and a completed run first.";
      return cwlRunId ? null : "Link a completed Crewline run first.";
    },
  },
  {
    value: "completed_unverified",
    label: "Completed, not verified",
    hint: "Done, but there is no completed run to back it up.",
    refusal: never,
  },
  { value: "failed", label: "Failed", hint: "The work did not succeed.", refusal: never },
  { value: "abandoned", label: "Abandoned", hint: "Dropped without finishing.", refusal: never },
];

/**
 * Falls back to "Closed" for a room that has no outcome or one the table lacks.
 */
export const taskRoomOutcomeLabel = (outcome: TaskRoomOutcome | null | undefined): string =>
  TASK_ROOM_OUTCOMES.find(({ value }) => value === outcome)?.label ?? "Closed";

/** Why the room cannot be closed so; null when it can. */
export function validateTaskRoomClose(room: TaskRoom, outcome: TaskRoomOutcome | null, summary: string): string | null {
  // The first rule that fails gives the message: state, outcome, the outcome's own refusal, then
  // the summary.
  if (room.state === "closed") return "This room is already closed.";
  const chosen = TASK_ROOM_OUTCOMES.find(({ value }) => value === outcome);
  if (!chosen) return "Choose an outcome.";
  const refusal = chosen.refusal(room);
  if (refusal) return refusal;
  // Spaces alone count as no summary, and a length of exactly the maximum still passes.
  const { length } = summary.trim();
  if (!length) return "Write a short summary for the origin thread.";
  return length > TASK_ROOM_SUMMARY_MAX ? "Keep the summary under 4000 characters." : null;
}

/**
 * A new value needs a text as well, since the `Record` below demands one for each.
 * `HEALTH_OF_STATUS` has no such check.
 */
export type TaskRoomHealth =
  "no_task" | "no_run" | "running" | "waiting_human" | "failed" | "completed" | "finished_unverifiable" | "unknown";

export const TASK_ROOM_HEALTH_TEXTS: Record<TaskRoomHealth, string> = {
  no_task: "No Crewline task is linked to this room yet.",
  no_run: "The task has no run yet. Start one with an agent to see its evidence here.",
  running: "A Crewline run is in progress.",
  waiting_human: "The run is waiting for a person. Open the task to answer it.",
  failed: "The latest run failed. See the evidence below before closing.",
  completed: "The latest run completed. Review the evidence, then close the room.",
  finished_unverifiable: "The latest run finished (not verifiable). Close it as completed without verification.",
  unknown: "The run has a status this app does not recognise. See the evidence below.",
};

/**
 * Keys are matched exactly, case included. "stale" counts as running, and a cancelled run as
 * failed.
 */
const HEALTH_OF_STATUS: ReadonlyMap<string, TaskRoomHealth> = new Map([
  ...["running", "stale", "queued", "pending", "starting"].map((status) => [status, "running"] as const),
  ...["awaiting_input", "waiting_for_human"].map((status) => [status, "waiting_human"] as const),
  ...["failed", "error", "cancelled", "canceled", "timed_out"].map((status) => [status, "failed"] as const),
  ["completed", "completed"],
  ["succeeded", "finished_unverifiable"],
]);

/**
 * The missing task is tested first, so runs are not looked at without one. A status outside the
 * map gives "unknown" instead of passing for a success or a failure.
 */
export function taskRoomRunHealth({ cwlTaskId }: TaskRoom, run: CrewlineRun | null): TaskRoomHealth {
  if (!cwlTaskId) return "no_task";
  return run ? (HEALTH_OF_STATUS.get(run.status) ?? "unknown") : "no_run";
}

/** The run by which a room is judged: the linked one, else the latest. */
export function latestTaskRoomRun({ cwlRunId }: TaskRoom, runs: readonly CrewlineRun[]): CrewlineRun | null {
  // A linked run that is not in the list gives null, which is judged as "no_run"; the latest is
  // not put in its place.
  if (cwlRunId) return runs.find(({ id }) => id === cwlRunId) ?? null;
  // Start times are compared as text, so they must share a format that sorts by time. A run
  // without one counts as the oldest, and on a tie the one earlier in the list stays.
  return runs.reduce<CrewlineRun | null>(
    (latest, run) => (latest && (latest.startedAt ?? "") >= (run.startedAt ?? "") ? latest : run),
    null,
  );
}
