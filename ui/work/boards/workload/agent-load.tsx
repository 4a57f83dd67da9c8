/*
 * Sorts tasks under the agent they are assigned to and gives each its span of days, which yields
 * one load per agent for the heatmap and the timeline to draw. AgentName is the row head that both
 * views share.
 */
import { mergeClassNames } from "@core";
import type { ReactNode } from "react";
import type { CrewlineAgent, CrewlineTask } from "../../../crewline";
import { type TaskSpan, taskSpan } from "./workload-rules";

export interface AgentLoad {
  agent: CrewlineAgent;
  isOffline: boolean;
  tasks: { task: CrewlineTask; span: TaskSpan }[];
}

/** Each agent with the tasks that it is the first to answer for. */
export function agentLoads(agents: readonly CrewlineAgent[], tasks: readonly CrewlineTask[], now: Date): AgentLoad[] {
  const byAgent = new Map<string, AgentLoad["tasks"]>();
  for (const task of tasks) {
    // A task without an assigned agent appears in no load.
    if (!task.assignedAgentId) continue;
    const own = byAgent.get(task.assignedAgentId) ?? [];
    byAgent.set(task.assignedAgentId, own);
    own.push({ task, span: taskSpan(task, now) });
  }
  // Goes by the agents, so their order stays and an idle one gets an empty list. Tasks assigned to
  // an agent that is not in the list drop out here.
  return agents.map((agent) => ({
    agent,
    isOffline: agent.status === "offline",
    tasks: byAgent.get(agent.id) ?? [],
  }));
}

/**
 * Names of all other agent types are set in the mono style.
 */
const isPerson = ({ agentType }: CrewlineAgent) => agentType === "human" || agentType === "team";

/** The head of an agent's line. */
export const AgentName = ({ load: { agent, isOffline }, children }: { load: AgentLoad; children: ReactNode }) => (
  <span className="load-who">
    <span className={mergeClassNames("mark", !isOffline && "tone-ok")}>
      <i className="dot" />
    </span>
    <span className={mergeClassNames("load-name cut", !isPerson(agent) && "mono")} title={agent.name}>
      {agent.name}
    </span>
    {children}
  </span>
);
