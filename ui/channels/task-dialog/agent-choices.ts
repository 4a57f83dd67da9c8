import type { SelectOption } from "@core";
import { type CrewlineAgent, isAssignableAgent, isPerson, nonAssignableLabel } from "../../crewline";

type Assignee = Pick<CrewlineAgent, "id" | "name" | "status" | "nonAssignableReason"> & { assignable?: boolean };

/** Those who can take a task over; who has it already can keep it. */
export const assigneeOptions = (agents: readonly Assignee[], current: string): SelectOption[] => [
  { value: "", label: "Unassigned" },
  ...agents.map((agent) => {
    const isFree = isAssignableAgent(agent);
    const facts = [agent.name, agent.status, !isFree && nonAssignableLabel(agent)];
    return { value: agent.id, label: facts.filter(Boolean).join(" · "), disabled: !isFree && agent.id !== current };
  }),
  // Else the list would show another one as chosen, whom nobody could then choose.
  ...(current && !agents.some(({ id }) => id === current)
    ? [{ value: current, label: "No longer a member", disabled: true }]
    : []),
];

/** The people who can answer for a task. */
export const ownerOptions = (agents: readonly Pick<CrewlineAgent, "id" | "name" | "agentType">[]): SelectOption[] => [
  { value: "", label: "Server default" },
  ...agents.filter(isPerson).map(({ id, name }) => ({ value: id, label: name })),
];
