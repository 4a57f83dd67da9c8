/*
 * Joins the parts of the shell's state into one object from which a shell is drawn. The selection
 * builds on the page's agents and callbacks; what is selected then decides which embedded app is
 * in view, whether Ossen is shown and which key the agent panel gets. The page's own props are
 * handed on beside it.
 */
import { useMemo, useState } from "react";
import { type AgentConfig, BUILT_IN_ORCHESTRATOR, ORCHESTRATOR_SLUG } from "../stores";
import { rememberConversation } from "./agent-conversations";
import { useAgentPanel } from "./use-agent-panel";
import { useChannelLists } from "./use-channel-lists";
import { useEmbeddedViews } from "./use-embedded-views";
import { useShellHandOffs } from "./use-shell-hand-offs";
import { useShellSelection } from "./use-shell-selection";

/** What the page gives to the shell that it shows. */
export interface ShellProps {
  agents: readonly AgentConfig[];
  activeAgent: AgentConfig | null;
  onAgentSelect: (agent: AgentConfig) => void;
  onAgentUpdated: (agent: AgentConfig) => void;
  /** By channel slug. */
  channelUnreads: Readonly<Record<string, number>>;
  activityUnread: number;
  onChannelRead: (slug: string) => void;
}

/** What a shell knows and can do, whatever its look. `opensTasks`: the host's task links are this shell's. */
export function useShellModel(props: ShellProps, { opensTasks }: { opensTasks: boolean }) {
  const { agents, activeAgent, onAgentSelect, onChannelRead } = props;
  const lists = useChannelLists();
  const known = useMemo(() => [...(lists.channels ?? []), ...(lists.dms ?? [])], [lists.channels, lists.dms]);
  const shell = useShellSelection({ agents, activeAgent, onAgentSelect, onChannelRead, known });
  const { view, activity, channel, projectId, conversationId, composing, episode } = shell.selection;
  const isAppShown = !activity && view.startsWith("app:");
  // In the view "app:notes" the first argument is "notes"; in other views, or while activity is
  // open, it is null. The second is a text that changes with the view, the activity or the
  // channel's slug.
  useEmbeddedViews(isAppShown ? view.slice("app:".length) : null, `${view} ${activity} ${channel?.channel.slug}`);

  const openAgentAt = (agent: AgentConfig, id: string) => {
    // Noted before the agent opens, so that the id is already in place when `openAgent` runs.
    rememberConversation(agent.slug, id);
    shell.openAgent(agent);
  };
  useShellHandOffs({ shell, agents, lists, openAgentAt, opensTasks });

  // Never undefined, even while `agents` is empty.
  const ossen = agents.find(({ slug }) => slug === ORCHESTRATOR_SLUG) ?? BUILT_IN_ORCHESTRATOR;
  // Counts in the "home" view alone: the view "ossen" shows Ossen whoever is active.
  const isOssenInFront = activeAgent?.slug === ORCHESTRATOR_SLUG && !projectId && !composing;
  const [isOssenLive, setOssenLive] = useState(false);

  return {
    ...props,
    lists,
    known,
    shell,
    panel: useAgentPanel(`${activeAgent?.slug} ${projectId} ${conversationId} ${episode}`),
    ossen,
    isOssenShown: !activity && (view === "ossen" || (view === "home" && isOssenInFront)),
    isOssenLive,
    setOssenLive,
  };
}

export type ShellModel = ReturnType<typeof useShellModel>;
