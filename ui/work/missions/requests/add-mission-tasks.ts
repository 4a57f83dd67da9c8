/*
 * Checks the form for a new task and sends tasks to a mission. `validateMissionTask` turns typed
 * text into a task, and `addMissionTasks` posts a list of them under a key made from their
 * content. The answer may be a full success, tasks added to a mission that did not start, a
 * partial failure or an unknown result. These stay apart because they decide whether trying again
 * makes sense.
 */
import { isMissionId } from "@core";
import { isRecord } from "@shared/is-record";
import { isCapability, MISSION_TASK_LIMITS, type MissionRead, type MissionTask } from "../mission";
import { filledText } from "../mission/wire-fields";
import { MISSION_MESSAGES, type MissionNote, noteOf } from "./mission-messages";
import { failedWith, type MissionError, missionPath, postKeyed, refused } from "./post-mission-action";

const LIMITS = MISSION_TASK_LIMITS;

export interface TaskForm {
  title: string;
  description: string;
  criteria: readonly string[];
  capability: string;
}

export function validateMissionTask(form: TaskForm): { ok: true; task: MissionTask } | { ok: false; error: string } {
  const title = form.title.trim();
  const description = form.description.trim();
  // Blank rows are dropped before counting, so ["Has sources", " "] is one criterion and [" "] is
  // none.
  const acceptanceCriteria = form.criteria.map((criterion) => criterion.trim()).filter(Boolean);
  // Lowered before it is checked, so "SEO-Audit" is accepted as "seo-audit".
  const capability = form.capability.trim().toLowerCase();
  // Returns the first problem in the order of the fields, so the person sees one message at a
  // time.
  const error = () => {
    if (!title) return "Give the task a title.";
    if (title.length > LIMITS.title) return `Keep the title under ${LIMITS.title} characters.`;
    if (description.length > LIMITS.description) return `Keep the description under ${LIMITS.description} characters.`;
    if (acceptanceCriteria.length === 0) return "Add at least one acceptance criterion.";
    if (acceptanceCriteria.length > LIMITS.criteria) return `Use at most ${LIMITS.criteria} acceptance criteria.`;
    if (acceptanceCriteria.some(({ length }) => length > LIMITS.criterion))
      return `Keep each criterion under ${LIMITS.criterion} characters.`;
    if (!isCapability(capability))
      return 'Capability is a short slug such as "seo-audit" (letters, digits and dashes).';
    return null;
  };
  const refusal = error();
  if (refusal) return { ok: false, error: refusal };
  return { ok: true, task: { title, description, acceptanceCriteria, capability, criterion: null } };
}

/**
 * Translates to the engine's field names. An empty description and a null criterion are left out
 * instead of being sent empty.
 */
const wireTask = ({ title, description, acceptanceCriteria, capability, criterion }: MissionTask) => ({
  title,
  acceptance_criteria: acceptanceCriteria,
  capability,
  ...(description && { description }),
  ...(criterion && { criterion }),
});

export type AddTasksOutcome =
  | { kind: "added"; note: MissionNote; read: MissionRead | null }
  /** `unknown`: nobody knows whether all tasks were made. */
  | (MissionError & { unknown?: boolean });

function addedText(body: Record<string, unknown>, start: boolean): string {
  const plan = isRecord(body["plan"]) ? body["plan"] : null;
  // Tested before the start: a replayed answer describes an earlier request, so it must not claim
  // that the mission was started just now.
  if (plan?.["replay"] === true || body["duplicate"] === true || body["replay"] === true)
    return "Task added. It was already recorded.";
  // The engine's plan has the last word on whether the mission started. Without a plan in the
  // answer, the caller's own `start` decides.
  return (plan ? plan["started"] === true : start) ? "Task added and the mission started." : "Task added.";
}

export async function addMissionTasks(
  missionId: string,
  tasks: readonly MissionTask[],
  { start = false } = {},
): Promise<AddTasksOutcome> {
  if (!isMissionId(missionId)) return refused(MISSION_MESSAGES.gone);
  if (tasks.length < 1 || tasks.length > LIMITS.tasks) return refused(`Add between 1 and ${LIMITS.tasks} tasks.`);
  // `start` is sent only when true, and it is part of the operation below. Adding the same tasks
  // with and without starting are therefore two different requests.
  const body = { tasks: tasks.map(wireTask), ...(start && { start }) };
  const { result } = await postKeyed(
    `${missionPath(missionId)}/tasks`,
    {
      operation: `mission.tasks|${missionId.toLowerCase()}|${JSON.stringify(body)}`,
      body,
      keyField: "client_request_id",
    },
    // Some were made: by the same key the engine makes only the others.
    ({ body: answer, code }) => answer?.["plan_state"] === "failed" && code !== "task_deduped",
  );
  const { read } = result;
  if (result.ok) {
    const plan = isRecord(result.body["plan"]) ? result.body["plan"] : {};
    // The tasks exist even if the mission could not start, so the outcome remains "added" and the
    // note becomes a warning.
    const note = filledText(plan["start_error"])
      ? noteOf("warn", MISSION_MESSAGES.notStarted)
      : noteOf("ok", addedText(result.body, start));
    return { kind: "added", note, read };
  }
  // These codes come before the look at `plan_state`. A deduplicated task needs a new title, so it
  // must not fall through to the branch that offers a retry.
  switch (result.code) {
    case "plan_unknown":
      // `unknown` is set apart from `retry`, since it is not certain which tasks were made.
      return { ...refused(MISSION_MESSAGES.planUnknown, read, "warn"), unknown: true };
    case "task_deduped": {
      const text = "Crewline returned an existing task instead of creating this one. Rename the task and add it again.";
      return refused(text, read, "info");
    }
  }
  // The engine said that the plan failed, so the same tasks may be sent again.
  if (result.body?.["plan_state"] === "failed")
    return { ...refused("The task could not be created. Try again.", read), retry: true };
  if (result.code === "mission_terminal")
    return refused("This mission has finished, so tasks can no longer be added.", read, "info");
  if (result.code === "idempotency_key_reused")
    return refused("That request was already used for different tasks. Try again.", read);
  if (result.status === 400)
    return refused(result.message ? `Check the task: ${result.message}` : "This task was not accepted.", read);
  return failedWith(result, "Could not add the task. Try again.");
}
