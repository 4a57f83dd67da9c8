import { onUserAuthCleared, RequestError, requestJson } from "@core";
import { z } from "zod";
import { type RosterIndex, rosterAgentIndex } from "./roster-agent";

export const USER_AGENTS_CACHE_MS = 60_000;

const NONE: RosterIndex = new Map();
const agentList = z.object({ agents: z.array(z.unknown()) });

/** The agents that the user may use. */
export const fetchUserAgents = (signal?: AbortSignal): Promise<RosterIndex> =>
  requestJson("/api/user/agents", {
    signal,
    parse: (answer) => rosterAgentIndex(agentList.safeParse(answer).data?.agents ?? []),
  });

/** A refusal stands for a while; without an answer the next who asks tries again. */
function noneWhenRefused(failure: unknown): RosterIndex {
  if (failure instanceof RequestError && failure.status !== undefined) return NONE;
  throw failure;
}

let cached: { agents: RosterIndex; at: number } | null = null;
let running: Promise<RosterIndex> | null = null;

onUserAuthCleared(() => {
  cached = null;
  running = null;
});

/** What was loaded last; empty before. */
export const cachedUserAgents = (): RosterIndex => cached?.agents ?? NONE;

/** The same, from a moment ago or asked for once by all who want it. Never rejects. */
export function loadUserAgentsCached(): Promise<RosterIndex> {
  if (cached && Date.now() - cached.at < USER_AGENTS_CACHE_MS) return Promise.resolve(cached.agents);
  if (running) return running;
  const request: Promise<RosterIndex> = fetchUserAgents()
    .catch(noneWhenRefused)
    .then((agents) => {
      // Another user has signed in meanwhile.
      if (running !== request) return NONE;
      cached = { agents, at: Date.now() };
      return agents;
    })
    .catch(() => NONE)
    .finally(() => {
      if (running === request) running = null;
    });
  running = request;
  return request;
}
