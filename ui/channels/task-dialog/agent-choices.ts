import type { SelectOption } from "@core";
import type { CrewlineAgent } from "./crewline-client";

const REASONS: Readonly<Record<string, string>> = { offline: "offline", no_runtime: "no runtime" };

/** Only an explicit no counts. */
export const isAssignableAgent = ({ assignable }: Pick<CrewlineAgent, "assignable">): boolean => assignable !== false;

/** Why an agent cannot be given a task. */
export const nonAssignableLabel = ({ nonAssignableReason: reason }: Pick<CrewlineAgent, "nonAssignableReason">) =>
  reason ? (REASONS[reason] ?? reason.replaceAll("_", " ")) : "not assignable";

/** Those who can take a task over; who has it already can keep it. */
export const assigneeOptions = (agents: readonly CrewlineAgent[], current: string): SelectOption[] => [
  { value: "", label: "Unassigned" },
  ...agents.map((agent) => {
    const isFree = isAssignableAgent(agent);
    const facts = [agent.name, agent.status, !isFree && nonAssignableLabel(agent)];
    return { value: agent.id, label: facts.filter(Boolean).join(" · "), disabled: !isFree && agent.id !== current };
  }),
];

/** The people who can answer for a task. */
export const ownerOptions = (agents: readonly CrewlineAgent[]): SelectOption[] => [
  { value: "", label: "Server default" },
  ...agents
    .filter(({ agentType }) => agentType === "human" || agentType === "team")
    .map(({ id, name }) => ({ value: id, label: name })),
];
