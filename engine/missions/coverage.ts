/*
 * Judges from a mission's tasks how far each criterion is, and lists what is still unsettled. Both
 * functions only read what they are given; the caller supplies the count of artifacts and the task
 * keys. The list is built on the same judgement, so a change to the order of its checks also
 * changes what is reported as unmet.
 */
import type { Criterion, Mission, MissionTask } from "./mission";

export type Coverage = "unmapped" | "not_met" | "blocked" | "in_progress" | "evidence_missing" | "met" | "verified";

/** How far a criterion is. `artifactsOf` counts the files that a task has left: work without proof is not met. */
export function coverageOf(
  { id, requires_artifact }: Criterion,
  { tasks, phase }: Pick<Mission, "tasks" | "phase">,
  artifactsOf: (task: MissionTask) => number,
): Coverage {
  const own = tasks.filter(({ criterion }) => criterion === id);
  // Has to come first: `every` holds for an empty list, so a criterion without tasks would
  // otherwise pass as done.
  if (own.length === 0) return "unmapped";
  if (own.some(({ state }) => state === "blocked")) return "blocked";
  if (own.every(({ state }) => state === "done")) {
    const hasProof = own.some((task) => artifactsOf(task) > 0);
    // Without an artifact the best result is "met", even in a completed mission; "verified" needs
    // both the proof and the phase.
    if (!hasProof) return requires_artifact ? "evidence_missing" : "met";
    return phase === "completed" ? "verified" : "met";
  }
  return own.some(({ state }) => state !== "todo") ? "in_progress" : "not_met";
}

export interface Unmet {
  code: string;
  message: string;
  task_key?: string;
}

/** What stands between a mission and its end; the completion's own form supplies the rest. */
export function unmetOf(
  mission: Pick<Mission, "tasks" | "phase" | "criteria">,
  artifactsOf: (task: MissionTask) => number,
  keyOf: (task: MissionTask) => string | undefined,
): Unmet[] {
  const open = mission.tasks
    .filter(({ state }) => state !== "done")
    .map((task) => {
      const isBlocked = task.state === "blocked";
      return {
        code: isBlocked ? "TASK_BLOCKED" : "TASK_OPEN",
        message: isBlocked ? "A task is blocked." : "A task is not done yet.",
        task_key: keyOf(task),
      };
    });
  // Missing evidence shows up only once all tasks of the criterion are done; until then its open
  // tasks stand for it in the list.
  const unproved = mission.criteria
    .filter((criterion) => coverageOf(criterion, mission, artifactsOf) === "evidence_missing")
    .map(({ text }) => ({ code: "VERIFICATION_EVIDENCE_MISSING", message: `Nothing proves this yet: ${text}` }));
  const unmapped = mission.criteria
    .filter((criterion) => coverageOf(criterion, mission, artifactsOf) === "unmapped")
    .map(({ text }) => ({ code: "CRITERION_UNMAPPED", message: `No task serves this yet: ${text}` }));
  return [...open, ...unproved, ...unmapped];
}
