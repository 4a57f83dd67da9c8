import { taskFieldsOf, taskFormOf } from "../../../channels";
import { type CrewlineAgent, type CrewlineTask, isClosedStatus, isPerson, type TaskFields } from "../../../crewline";

/** Says so where a change takes a closed task up again; the service refuses it otherwise. */
export const withReopen = (task: CrewlineTask | undefined, patch: TaskFields): TaskFields =>
  task && isClosedStatus(task.status) && patch.status && !isClosedStatus(patch.status)
    ? { ...patch, reopen: true }
    : patch;

const EDITED = [
  "title",
  "description",
  "priority",
  "storyPoints",
  "dueDate",
  "assignedAgentId",
  "ownerId",
] as const satisfies (keyof TaskFields)[];

/** What a user has changed in the dialog. The rest may have been changed by somebody else since it was opened. */
export function changedFields(task: CrewlineTask, fields: TaskFields): TaskFields {
  const untouched = taskFieldsOf(taskFormOf(task, {}), task);
  const changed = { ...fields };
  for (const name of EDITED) if (fields[name] === untouched[name]) delete changed[name];
  return changed;
}

function assigneeOf(id: string | null, agents: readonly CrewlineAgent[]): Partial<CrewlineTask> {
  const agent = agents.find((known) => known.id === id);
  return {
    assignedAgentId: id ?? undefined,
    assignedAgentIds: id ? [id] : [],
    assigneeName: agent?.name,
    assigneeType: agent && (isPerson(agent) ? "human" : "agent"),
  };
}

/** The task as it will be once the service has taken the change over. */
export function applyTaskPatch(task: CrewlineTask, patch: TaskFields, agents: readonly CrewlineAgent[]): CrewlineTask {
  const { title, description, status, priority, columnId, storyPoints, dueDate, assignedAgentId } = patch;
  return {
    ...task,
    ...(title !== undefined && { title }),
    ...(description !== undefined && { description }),
    ...(priority !== undefined && { priority }),
    // The column decides where a card stands. Another status alone leaves the task to the column of that status.
    ...(status !== undefined && { status, columnId: undefined }),
    ...(columnId !== undefined && { columnId: columnId ?? undefined }),
    ...(storyPoints !== undefined && { storyPoints: storyPoints ?? undefined }),
    ...(dueDate !== undefined && { dueDate: dueDate ?? undefined }),
    ...(assignedAgentId !== undefined && assigneeOf(assignedAgentId, agents)),
  };
}
