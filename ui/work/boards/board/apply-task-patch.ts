import { type CrewlineAgent, type CrewlineTask, isClosedStatus, isPerson, type TaskFields } from "../../../crewline";

/** Says so where a change takes a closed task up again; the service refuses it otherwise. */
export const withReopen = (task: CrewlineTask | undefined, patch: TaskFields): TaskFields =>
  task && isClosedStatus(task.status) && patch.status && !isClosedStatus(patch.status)
    ? { ...patch, reopen: true }
    : patch;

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
