import {
  ensureHomeConversation,
  ORCHESTRATOR_AGENT_SLUGS,
  rememberHomeConversation,
  startNewEpisodeIfHome,
  useLatest,
} from "@core";
import { useMemo } from "react";

export interface AgentConversationAdoption {
  /** The user has gone somewhere: an answer that is still on its way must not move them. */
  bump: () => void;
  /** Opens the agent's home conversation unless the user opens something else meanwhile. Gives its id, if there is one. */
  adopt: (
    slug: string,
    setConversation: (conversationId: string) => void,
    ensure?: typeof ensureHomeConversation,
  ) => Promise<string | null>;
  newEpisode: () => void;
}

export function useAgentConversationAdoption(
  activeConversationId: string | null,
  agentSlug: string | null,
  ensure = ensureHomeConversation,
): AgentConversationAdoption {
  const latest = useLatest({ activeConversationId, agentSlug, ensure });

  return useMemo(() => {
    let token = 0;
    const bump = () => {
      token += 1;
    };
    return {
      bump,
      async adopt(slug, setConversation, ensure = latest.current.ensure) {
        const request = ++token;
        if (!slug || ORCHESTRATOR_AGENT_SLUGS.has(slug)) return null;
        const home = await ensure(slug);
        if (!home) return null;
        rememberHomeConversation(slug, home.conversationId);
        const now = latest.current;
        const isFree = request === token && now.agentSlug === slug && !now.activeConversationId;
        if (isFree) setConversation(home.conversationId);
        return home.conversationId;
      },
      newEpisode() {
        bump();
        const { agentSlug: slug, activeConversationId: open } = latest.current;
        if (slug && !ORCHESTRATOR_AGENT_SLUGS.has(slug)) startNewEpisodeIfHome(slug, open);
      },
    };
  }, []);
}
