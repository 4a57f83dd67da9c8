/*
 * Joins the hooks of the shell into one model that a skin draws from. The channel lists come
 * first, because the selection looks places up in them; the selection in turn feeds the hooks for
 * embedded views, hand-offs, membership news and the place to return to. Their order matters, as
 * later hooks take what earlier ones gave. The result holds the page's props beside the lists, the
 * selection with its actions, and the state for Ossen.
 */
import { type AgentConfig, BUILT_IN_ORCHESTRATOR, ORCHESTRATOR_SLUG } from "@core";
import { useMemo, useState } from "react";
import type { Skin } from "../../../channels";
import { useAgentPanel } from "./use-agent-panel";
import { useChannelLists } from "./use-channel-lists";
import { useEmbeddedViews } from "./use-embedded-views";
import type { AwaitedListStatus } from "./use-list-status";
import { useMembershipNews } from "./use-membership-news";
import { usePlaceToReturnTo } from "./use-place-to-return-to";
import { useReturnAfterReload } from "./use-return-after-reload";
import { useShellHandOffs } from "./use-shell-hand-offs";
import { isOssenShown, useShellSelection } from "./use-shell-selection";
import { useUnlistedPlaces } from "./use-unlisted-places";

/** What the page gives to the shell that it shows. */
export interface ShellProps {
  agents: readonly AgentConfig[];
  activeAgent: AgentConfig | null;
  onAgentSelect: (agent: AgentConfig) => void;
  onAgentUpdated: (agent: AgentConfig) => void;
  /** Why there may be no agents. */
  agentList: AwaitedListStatus;
  /** By channel slug. */
  channelUnreads: Readonly<Record<string, number>>;
  activityUnread: number;
  onChannelRead: (slug: string) => void;
}

/** What a shell knows and can do. */
export function useShellModel(props: ShellProps, skin: Skin) {
  const { agents, activeAgent, agentList, onAgentSelect, onChannelRead, channelUnreads } = props;
  const lists = useChannelLists();
  useUnlistedPlaces(channelUnreads, lists);
  const channels = lists.channels.rows;
  const dms = lists.dms.rows;
  // Rows that are null count as empty here. The array stays the same one while neither list
  // changes.
  const known = useMemo(() => [...(channels ?? []), ...(dms ?? [])], [channels, dms]);
  const shell = useShellSelection({ agents, activeAgent, onAgentSelect, onChannelRead, known });
  const { view, activity, channel, projectId, conversationId, episode } = shell.selection;
  const isAppShown = !activity && view.startsWith("app:");
  // Changes with the view, the activity tab or the channel: the channel "lab" gives "channels null
  // lab", and Home without a channel gives "home null undefined".
  const place = `${view} ${activity} ${channel?.channel.slug}`;
  useEmbeddedViews(isAppShown ? view.slice("app:".length) : null, place);

  const ossen = agents.find(({ slug }) => slug === ORCHESTRATOR_SLUG) ?? BUILT_IN_ORCHESTRATOR;
  useShellHandOffs({ shell, agents, ossen, lists, skin });
  const lookAgainAt = useMembershipNews(shell, lists);
  usePlaceToReturnTo(shell, agents, activeAgent, lookAgainAt);
  // The last argument turns true once the channels have rows, even an empty array, and the agents
  // have come without failing.
  useReturnAfterReload(shell, activeAgent, channels !== null && !agentList.isAwaited && !agentList.failed);
  const [isOssenLive, setOssenLive] = useState(false);

  return {
    ...props,
    lists,
    channels,
    dms,
    known,
    shell,
    /** Names what the main part shows, for what ends with it. */
    place: `${place} ${activeAgent?.slug}`,
    panel: useAgentPanel(activeAgent?.slug, `${projectId} ${conversationId} ${episode}`),
    ossen,
    isOssenShown: isOssenShown(shell.selection, activeAgent),
    isOssenLive,
    setOssenLive,
  };
}

export type ShellModel = ReturnType<typeof useShellModel>;
