import { type AgentConfig, BUILT_IN_ORCHESTRATOR, ORCHESTRATOR_SLUG, parseAgents, requestJson } from "@core";
import { useCallback, useEffect, useMemo, useState } from "react";
import type { ListStatus } from "./use-channel-lists";
import { useRefreshOnFocus } from "./use-refresh-on-focus";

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

/** The user's agents, and the one in front. `wantedSlug` comes with the page's address. */
export function useAgents(wantedSlug: string | undefined) {
  const [agents, setAgents] = useState<readonly AgentConfig[]>([]);
  const [activeAgent, setActiveAgent] = useState<AgentConfig | null>(null);
  const [isPatient, setPatient] = useState(true);
  const [isAwaited, setAwaited] = useState(true);
  const [failed, setFailed] = useState(false);

  useEffect(() => {
    const timer = setTimeout(setPatient, PATIENCE_MS, false);
    return () => clearTimeout(timer);
  }, []);

  const loaders = useMemo(() => {
    let isFirst = true;
    const take = (list: AgentConfig[]) => {
      setAgents(list);
      if (!isFirst) return;
      isFirst = false;
      const pick = pickAgent(list, wantedSlug ?? ORCHESTRATOR_SLUG);
      setActiveAgent((before) => (wantedSlug ? pick : (before ?? pick)));
    };
    const load = () =>
      requestJson("/api/user/agents?includeLocked=1", { parse: parseAgents })
        .then(
          (list) => {
            take(list);
            setFailed(false);
            return true;
          },
          () => {
            setFailed(true);
            return false;
          },
        )
        .finally(() => {
          setPatient(false);
          setAwaited(false);
        });
    return [load];
  }, [wantedSlug]);
  useRefreshOnFocus(loaders);

  const updateAgent = useCallback((agent: AgentConfig) => {
    setAgents((before) => before.map((other) => (other.id === agent.id ? agent : other)));
    setActiveAgent((before) => (before?.id === agent.id ? agent : before));
  }, []);

  const reload = useCallback(() => {
    setFailed(false);
    setAwaited(true);
    for (const load of loaders) void load();
  }, [loaders]);

  const agentList: AgentListStatus = { isAwaited, failed: failed && agents.length === 0, reload };
  return { agents, activeAgent, setActiveAgent, updateAgent, loading: isAwaited && isPatient, agentList };
}
