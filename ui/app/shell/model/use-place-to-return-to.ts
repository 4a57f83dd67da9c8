import { type AgentConfig, createUserStore, ORCHESTRATOR_SLUG } from "@core";
import { useEffect, useLayoutEffect } from "react";
import { type Channel, placeLeftIn } from "../../../channels";
import { isOssenShown, type ShellSelection } from "./use-shell-selection";

/** What was open in the last shell of this window. */
interface LeftPlace {
  open: { channel: Channel } | { agentSlug: string } | null;
  ossen: { conversationId: string; title: string } | null;
}

const left = createUserStore<LeftPlace>(() => ({ open: null, ossen: null }));

/** Who has been on a screen without a shell, or changes the look, finds the channel or chat that was open before. */
export function usePlaceToReturnTo(
  shell: ShellSelection,
  agents: readonly AgentConfig[],
  activeAgent: AgentConfig | null,
  lookAgainAt: (slug: string) => void,
): void {
  const { selection } = shell;
  const { view, activity, channel, ossen } = selection;

  // Before anything is painted; what another screen or the host has asked for takes the place of it right after.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the shell appears
  useLayoutEffect(() => {
    const { open, ossen: session } = left.getState();
    if (session) shell.openOssenSession(session.conversationId, session.title);
    if (!open) return;
    if ("channel" in open) {
      const { slug } = open.channel;
      shell.openChannel(open.channel, placeLeftIn(slug));
      // Nobody heard what became of it meanwhile. It is on screen after this.
      return queueMicrotask(() => lookAgainAt(slug));
    }
    const agent = agents.find(({ slug }) => slug === open.agentSlug);
    if (agent) shell.openAgent(agent);
  }, []);

  const shownSlug = isOssenShown(selection, activeAgent) ? ORCHESTRATOR_SLUG : activeAgent?.slug;
  useEffect(() => {
    const conversationId = ossen.startedId ?? ossen.conversationId;
    left.setState({ ossen: conversationId ? { conversationId, title: ossen.title } : null });
  }, [ossen]);
  useEffect(() => {
    if (activity) return;
    if (view === "channels" && channel) left.setState({ open: { channel: channel.channel } });
    else if ((view === "home" || view === "ossen") && shownSlug) left.setState({ open: { agentSlug: shownSlug } });
  }, [view, activity, channel, shownSlug]);
}
