import { ADMIN_AGENTS, type AdminAgent, type Loaded, localStore, useLoaded } from "@core";
import { useState } from "react";

const KEY = "qor.workflows.filterAgent";

export interface ChosenAgent {
  agents: Loaded<AdminAgent[]>;
  /** Null until there is an agent. */
  agentId: string | null;
  choose: (agentId: string) => void;
}

/** The agent whose workflows are shown: the one that was chosen last, else the first. */
export function useChosenAgent(): ChosenAgent {
  const agents = useLoaded("all", ADMIN_AGENTS);
  const [stored, setStored] = useState(() => localStore.get(KEY));
  const chosen = agents.value?.find(({ id }) => id === stored) ?? agents.value?.[0];
  return {
    agents,
    agentId: chosen?.id ?? null,
    choose: (agentId) => {
      setStored(agentId);
      localStore.set(KEY, agentId);
    },
  };
}
