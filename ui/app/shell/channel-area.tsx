/*
 * Wraps the channel screen, which is loaded late, and gives it two ways to an agent: asking about
 * a message and opening an agent by slug. Both callbacks keep their identity for the life of the
 * component and read the present props through a ref. The screen is keyed by the channel's slug
 * and id, so another channel gets a fresh screen with none of the old one's state.
 */
import { type AgentConfig, latePart, useLatest } from "@core";
import type { UserData } from "@shared/bridge";
import { useCallback } from "react";
import { type AskAgentItem, type Channel, isDirectMessage, type ListedChannel, type Skin } from "../../channels";
import { askAgentAboutMessage } from "./ask-agent-about-message";
import type { ChannelJump } from "./model/shell-view";

/**
 * Until the module has arrived, an empty main element takes the screen's place.
 */
const ChannelView = latePart(
  () => import("./channel-screen").then((module) => module.ChannelView),
  <main className="screen" />,
);

export interface ChannelAreaProps {
  as?: "main" | "div";
  channel: Channel;
  jump?: ChannelJump;
  jumpToken?: number;
  skin: Skin;
  user: UserData | null;
  known?: ListedChannel[];
  agents: readonly AgentConfig[];
  ossen: AgentConfig;
  onOpenAgent: (agent: AgentConfig) => void;
}

/** A channel's screen, from which the user can turn to an agent. */
export function ChannelArea(props: ChannelAreaProps) {
  const { channel, jump, jumpToken, skin, user, known } = props;
  // The list of messages is drawn again whenever it gets another function.
  const latest = useLatest(props);

  // The empty dependency list keeps the function the same. It must therefore read from latest when
  // it is called; values closed over here would stay those of the first render.
  const ask = useCallback((item: AskAgentItem) => {
    const { channel, agents, ossen, onOpenAgent } = latest.current;
    // The place becomes the "Channel" field of the draft: a channel named "lab" gives "#lab", a
    // direct message a general phrase without its name.
    const place = isDirectMessage(channel) ? "a direct message" : `#${channel.name}`;
    askAgentAboutMessage(item, place, agents, ossen, onOpenAgent);
  }, []);
  const openAgent = useCallback((slug: string) => {
    const { agents, ossen, onOpenAgent } = latest.current;
    // The list comes first, so an agent in it wins over ossen if both have the slug. An unknown
    // slug opens nothing.
    const agent = [...agents, ossen].find((other) => other.slug === slug);
    if (agent) onOpenAgent(agent);
  }, []);

  return (
    <ChannelView
      key={`${channel.slug} ${channel.id}`}
      as={props.as}
      channel={channel}
      currentUser={user}
      jumpToMessageId={jump?.messageId}
      jumpToThreadRootId={jump?.threadRootId}
      jumpToken={jumpToken}
      firstTab={jump?.tab}
      skin={skin}
      knownChannels={known}
      onAskAgent={ask}
      onOpenAgent={openAgent}
    />
  );
}
