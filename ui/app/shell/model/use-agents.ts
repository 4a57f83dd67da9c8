import {
  AGENT_RECORDS,
  type AgentConfig,
  type AgentRecord,
  BUILT_IN_ORCHESTRATOR,
  ORCHESTRATOR_SLUG,
  parseAgents,
  useAgentRecords,
  withAgentChanges,
} from "@core";
import { useCallback, useEffect, useState } from "react";
import { useListStatus } from "./use-list-status";
import { loaderOf, useRefreshOnFocus } from "./use-refresh-on-focus";

const GENERAL_SLUG = "general";
/** After this the rest of the screen no longer waits for the list; it comes when the server gets round to it. */
const PATIENCE_MS = 5_000;

/** The agent to begin with: the wanted one, else one that the user may talk to. */
export function pickAgent(agents: readonly AgentConfig[], wanted: string): AgentConfig | null {
  const open = agents.filter(({ locked }) => !locked);
  return (
    agents.find(({ slug }) => slug === wanted) ??
    (wanted === ORCHESTRATOR_SLUG ? BUILT_IN_ORCHESTRATOR : undefined) ??
    open.find(({ slug }) => slug === GENERAL_SLUG) ??
    open[0] ??
    agents[0] ??
    null
  );
}

const allAgents = (records: readonly AgentRecord[]) => parseAgents({ agents: records });

const LOADERS = [loaderOf(AGENT_RECORDS)];

/** The user's agents, and the one in front. `wantedSlug` comes with the page's address. */
export function useAgents(wantedSlug: string | undefined) {
  const [agents, loaded] = useAgentRecords(allAgents);
  const { value, change } = loaded;
  const agentList = useListStatus(loaded);
  const [activeAgent, setActiveAgent] = useState<AgentConfig | null>(null);
  const [isPatient, setPatient] = useState(true);
  useRefreshOnFocus(LOADERS);

  useEffect(() => {
    const timer = setTimeout(setPatient, PATIENCE_MS, false);
    return () => clearTimeout(timer);
  }, []);

  // The first list brings the agent in front, in the same moment.
  const [pickedFor, setPickedFor] = useState<{ slug: string | undefined } | null>(null);
  if (value && (!pickedFor || pickedFor.slug !== wantedSlug)) {
    setPickedFor({ slug: wantedSlug });
    const pick = pickAgent(agents, wantedSlug ?? ORCHESTRATOR_SLUG);
    setActiveAgent((before) => (wantedSlug ? pick : (before ?? pick)));
  }

  const updateAgent = useCallback(
    (agent: AgentConfig) => {
      change((records) =>
        records.map((record) => (record["id"] === agent.id ? withAgentChanges(record, agent) : record)),
      );
      setActiveAgent((before) => (before?.id === agent.id ? agent : before));
    },
    [change],
  );

  const loading = agentList.isAwaited && isPatient;
  // The screen stands from now on, also while a list that failed is asked for again.
  if (isPatient && !loading) setPatient(false);
  return { agents, activeAgent, setActiveAgent, updateAgent, loading, agentList };
}
