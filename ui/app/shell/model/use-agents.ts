import {
  AGENT_RECORDS,
  type AgentConfig,
  type AgentRecord,
  BUILT_IN_ORCHESTRATOR,
  fetchShared,
  ORCHESTRATOR_SLUG,
  parseAgents,
  useAgentRecords,
  withAgentChanges,
} from "@core";
import { useCallback, useEffect, useState } from "react";
import type { ListStatus } from "./use-channel-lists";
import { type Loader, useRefreshOnFocus } from "./use-refresh-on-focus";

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

export interface AgentListStatus extends ListStatus {
  /** Nobody knows yet whether there are any. */
  isAwaited: boolean;
}

const allAgents = (records: readonly AgentRecord[]) => parseAgents({ agents: records });

const loaders: readonly Loader[] = [
  () =>
    fetchShared(AGENT_RECORDS, "all").then(
      () => true,
      () => false,
    ),
];

/** The user's agents, and the one in front. `wantedSlug` comes with the page's address. */
export function useAgents(wantedSlug: string | undefined) {
  const [agents, { value, error, reload: load, change }] = useAgentRecords(allAgents);
  const [activeAgent, setActiveAgent] = useState<AgentConfig | null>(null);
  const [isPatient, setPatient] = useState(true);
  const [isRetrying, setRetrying] = useState(false);
  useRefreshOnFocus(loaders);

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

  const reload = useCallback(() => {
    setRetrying(true);
    void load().finally(() => setRetrying(false));
  }, [load]);

  const isAwaited = !value && (!error || isRetrying);
  const agentList: AgentListStatus = { isAwaited, failed: !value && !isAwaited, reload };
  return { agents, activeAgent, setActiveAgent, updateAgent, loading: isAwaited && isPatient, agentList };
}
