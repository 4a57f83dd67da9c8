import { useEffect, useLayoutEffect } from "react";
import type { Channel } from "../../../channels";
import { onUserAuthCleared } from "../../session";
import type { AgentConfig } from "../stores";
import type { ShellSelection } from "./use-shell-selection";

/** What was open in the last shell of this window. */
let lastPlace: { channel: Channel } | { agentSlug: string } | null = null;
onUserAuthCleared(() => {
  lastPlace = null;
});

/** Who has been on a screen without a shell, or changes the look, finds the channel or agent that was open before. */
export function usePlaceToReturnTo(
  shell: ShellSelection,
  agents: readonly AgentConfig[],
  activeAgent: AgentConfig | null,
): void {
  const { view, activity, channel } = shell.selection;

  // Before anything is painted; what another screen or the host has asked for takes the place of it right after.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the shell appears
  useLayoutEffect(() => {
    if (!lastPlace) return;
    if ("channel" in lastPlace) return shell.openChannel(lastPlace.channel);
    const { agentSlug } = lastPlace;
    const agent = agents.find(({ slug }) => slug === agentSlug);
    if (agent) shell.openAgent(agent);
  }, []);

  useEffect(() => {
    if (activity) return;
    if (view === "channels" && channel) lastPlace = { channel: channel.channel };
    else if (view === "home" && activeAgent) lastPlace = { agentSlug: activeAgent.slug };
  }, [view, activity, channel, activeAgent]);
}
