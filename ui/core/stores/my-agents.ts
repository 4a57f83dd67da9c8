import { useMemo } from "react";
import { type Loaded, MAIN_SCREEN_LIST, sharedQuery, useLoaded } from "../data";
import { listOf, recordOf, requestJson } from "../session";
import { type AgentConfig, parseAgents } from "./agent-config";

const TIMEOUT_MS = 15_000;
/**
 * The engine's records of the agents that it shows the user, those included that they must ask for access to. Each screen
 * reads in them what it needs.
 */
export const AGENT_RECORDS = sharedQuery(
  "agents",
  (_: "all", signal) =>
    requestJson("/api/user/agents?includeLocked=1", {
      signal,
      timeout: TIMEOUT_MS,
      parse: (answer) => listOf(recordOf(answer)["agents"]).map(recordOf),
    }),
  MAIN_SCREEN_LIST,
);

export type AgentRecord = Record<string, unknown>;

/** Without those that the user must ask for access to. */
export const openAgentRecords = (records: readonly AgentRecord[]): AgentRecord[] =>
  records.filter(({ locked }) => !locked);

const NONE: readonly AgentRecord[] = [];

/** What a screen makes of the agents' records; of none, until they are there. `read` stands outside of the component. */
export function useAgentRecords<T>(read: (records: readonly AgentRecord[]) => T): [T, Loaded<AgentRecord[]>] {
  const loaded = useLoaded("all", AGENT_RECORDS);
  const records = loaded.value ?? NONE;
  return [useMemo(() => read(records), [read, records]), loaded];
}

const openByName = (records: readonly AgentRecord[]): AgentConfig[] =>
  parseAgents({ agents: openAgentRecords(records) }).sort((one, other) => one.name.localeCompare(other.name));

/** The agents that the user may talk to, by name. Null until it is known whether there are any. */
export function useMyAgents(): AgentConfig[] | null {
  const [agents, { value, error }] = useAgentRecords(openByName);
  return value || error ? agents : null;
}
