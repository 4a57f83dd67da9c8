import { requestJson } from "../session";
import { type AgentConfig, parseAgents } from ".";

const TIMEOUT_MS = 15_000;

/** The agents that the user may talk to, by name. */
export const listMyAgents = async (signal?: AbortSignal): Promise<AgentConfig[]> => {
  const agents = await requestJson("/api/user/agents", { signal, timeout: TIMEOUT_MS, parse: parseAgents });
  return agents.filter(({ locked }) => !locked).sort((one, other) => one.name.localeCompare(other.name));
};
