import type { CrewlineAgent, CrewlineTask } from "../records";

const REASONS: Readonly<Record<string, string>> = { offline: "offline", no_runtime: "no runtime" };

/** Only an explicit no counts. */
export const isAssignableAgent = ({ assignable }: { assignable?: boolean }): boolean => assignable !== false;

/** Why an agent cannot be given a task; null when it can. */
export function nonAssignableLabel(agent: {
  assignable?: boolean;
  nonAssignableReason?: string | null;
}): string | null {
  if (isAssignableAgent(agent)) return null;
  const { nonAssignableReason: reason } = agent;
  return reason ? (REASONS[reason] ?? reason.replaceAll("_", " ")) : "not assignable";
}

export const isPerson = ({ agentType }: Pick<CrewlineAgent, "agentType">): boolean =>
  agentType === "human" || agentType === "team";

/** Names a task's assignees as the list of members does. */
export function mergeAgentAssignees(tasks: readonly CrewlineTask[], agents: readonly CrewlineAgent[]): CrewlineTask[] {
  const byId = new Map(agents.map((agent) => [agent.id, agent]));
  return tasks.map((task) => {
    const found = task.assignedAgentIds.flatMap((id) => byId.get(id) ?? []);
    if (found.length === 0) return task;
    const assigneeName = found.map(({ name }) => name).join(", ");
    return { ...task, assigneeName, assigneeType: found.some(isPerson) ? "human" : "agent" };
  });
}
