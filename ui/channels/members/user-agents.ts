import { AGENT_RECORDS, type AgentRecord, fetchShared, openAgentRecords, sharedQuery, wasAnswered } from "@core";
import { type RosterIndex, rosterAgentIndex } from "./roster-agent";

export const USER_AGENTS_CACHE_MS = 60_000;

const NONE: RosterIndex = new Map();

/** The agents that the user may use. */
export const rosterIn = (records: readonly AgentRecord[]): RosterIndex => rosterAgentIndex(openAgentRecords(records));

/** A refusal stands for a while; without an answer the next who asks tries again. */
function noneWhenRefused(failure: unknown): RosterIndex {
  if (wasAnswered(failure)) return NONE;
  throw failure;
}

export const USER_AGENTS = sharedQuery(
  "roster",
  (_: "all") => fetchShared(AGENT_RECORDS, "all").then(rosterIn, noneWhenRefused),
  { freshMs: USER_AGENTS_CACHE_MS },
);

/** From a moment ago, or asked for once by all who want it. Never rejects. */
export const loadUserAgentsCached = (): Promise<RosterIndex> => fetchShared(USER_AGENTS, "all").catch(() => NONE);
