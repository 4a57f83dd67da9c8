import { ADMIN_AGENTS, type AdminAgent, localStore, useLoaded } from "@core";
import { useState } from "react";

const KEY = "qor.workflows.filterAgent";

export interface ChosenAgent {
  agents: readonly AdminAgent[];
  /** Null until there is an agent. */
  agentId: string | null;
  choose: (agentId: string) => void;
  loading: boolean;
}

/** The agent whose workflows are shown: the one that was chosen last, else the first. */
export function useChosenAgent(): ChosenAgent {
  const loaded = useLoaded("all", ADMIN_AGENTS);
  const [stored, setStored] = useState(() => localStore.get(KEY));
  const agents = loaded.value ?? [];
  const chosen = agents.find(({ id }) => id === stored) ?? agents[0];
  return {
    agents,
    agentId: chosen?.id ?? null,
    choose: (agentId) => {
      setStored(agentId);
      localStore.set(KEY, agentId);
    },
    loading: loaded.loading && !loaded.value,
  };
}
