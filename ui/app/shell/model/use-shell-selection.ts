import {
  type AgentConfig,
  ORCHESTRATOR_SLUG,
  pushRecentAgent,
  requestHomeConversation,
  useLatest,
  waitingPlace,
  writeHere,
} from "@core";
import { useEffect, useMemo, useState } from "react";
import { type Channel, isDirectMessage, isMember, placeLeftIn } from "../../../channels";
import { leaveActivityPlace } from "../../../personal";
import { forgetConversation, lastConversationWith, rememberConversation } from "./agent-conversations";
import { fetchChannel, withShownName } from "./channel-lists";
import { useSelectionCounter } from "./selection-counter";
import type { ShellPlace } from "./shell-history";
import type { ActivityTab, ChannelJump, ShellView } from "./shell-view";
import { useAgentConversationAdoption } from "./use-agent-conversation-adoption";

export interface OpenChannel extends ChannelJump {
  channel: Channel;
}

export interface Selection {
  view: ShellView;
  /** Lies over the view while it is open. */
  activity: ActivityTab | null;
  /** Stays while another view is shown, so that "Channels" returns to it. */
  channel: OpenChannel | null;
  /** Rises with each jump, so that the same one can be made again. */
  jumpToken: number;
  /** Rises with each place other than a channel that is opened, also with the one on screen. */
  opened: number;
  projectId: string | null;
  conversationId: string | null;
  /** The chat goes on in the agent's home conversation, which hasn't come yet. */
  awaitsHome: boolean;
  /** The agent's home conversation, which came when its chat was on screen already; that goes on with it. */
  adoptedId: string | null;
  /** What a new chat has become; it stays on screen as it is. */
  startedId: string | null;
  /** A new conversation of the project is being written. */
  composing: boolean;
  /** Rises with each new conversation: the chat begins anew. */
  episode: number;
  /** `startedId` is the conversation that a new chat has become. */
  ossen: { conversationId: string | null; startedId: string | null; title: string; chatKey: number };
}

const AT_START: Selection = {
  view: "home",
  activity: null,
  channel: null,
  jumpToken: 0,
  opened: 0,
  projectId: null,
  conversationId: null,
  awaitsHome: false,
  adoptedId: null,
  startedId: null,
  composing: false,
  episode: 0,
  ossen: { conversationId: null, startedId: null, title: "", chatKey: 0 },
};

/** Begins in the session with Ossen that a link waits for: the first chat on screen takes the text that was left for it. */
function atStart(): Selection {
  const link = waitingPlace("conversation");
  if (link?.slug !== ORCHESTRATOR_SLUG) return AT_START;
  return { ...AT_START, ossen: { ...AT_START.ossen, conversationId: link.conversationId } };
}

/** Home, with nothing over it. */
const UNCOVERED = { view: "home", activity: null, channel: null } as const;

/** Home with an agent in front, without anything of another one. */
const agentStart = (slug: string): Partial<Selection> => ({
  ...UNCOVERED,
  projectId: null,
  composing: false,
  conversationId: slug === ORCHESTRATOR_SLUG ? null : lastConversationWith(slug),
});

/** Ossen has a view of its own, and is also what Home shows while no other agent is in front. */
export const isOssenShown = (selection: Selection, agent: AgentConfig | null): boolean => {
  const { view, activity, projectId, composing } = selection;
  if (activity) return false;
  return view === "ossen" || (view === "home" && agent?.slug === ORCHESTRATOR_SLUG && !projectId && !composing);
};

export interface ShellContext {
  agents: readonly AgentConfig[];
  activeAgent: AgentConfig | null;
  onAgentSelect: (agent: AgentConfig) => void;
  onChannelRead: (slug: string) => void;
  /** The channels and direct messages that the lists have. */
  known: readonly Channel[];
}

/** What the main area shows, and every way to change it. */
export function useShellSelection(context: ShellContext) {
  const [selection, setSelection] = useState(atStart);
  const selections = useSelectionCounter();
  const { activeAgent } = context;
  const latest = useLatest({ ...context, selection });
  const { opened } = selection;
  useEffect(() => {
    if (opened) writeHere();
  }, [opened]);
  const adoption = useAgentConversationAdoption(selection.conversationId, activeAgent?.slug ?? null);

  const actions = useMemo(() => {
    const change = (part: Partial<Selection>) =>
      setSelection((before) => ({
        ...before,
        ...("conversationId" in part && { startedId: null, adoptedId: null, awaitsHome: false }),
        ...part,
      }));
    const select = (part: Partial<Selection>) => {
      selections.next();
      change(part);
      setSelection((before) => ({ ...before, opened: before.opened + 1 }));
    };

    const openChannel = (channel: Channel, { messageId = null, threadRootId = null, tab }: ChannelJump = {}) => {
      selections.next();
      setSelection((before) => ({
        ...before,
        view: "channels",
        activity: null,
        channel: { channel: withShownName(channel), messageId, threadRootId, tab },
        jumpToken: before.jumpToken + 1,
      }));
      if (isMember(channel)) latest.current.onChannelRead(channel.slug);
    };

    /** False for a channel that is not there or not for this user. */
    const openChannelBySlug = async (slug: string, jump: ChannelJump = {}): Promise<boolean> => {
      const asked = selections.next();
      const fetched = await fetchChannel(slug);
      const listed = latest.current.known.find((other) => other.slug === slug);
      // Without a connection, what the sidebar shows opens all the same.
      const channel = fetched === undefined ? listed : fetched;
      if (asked !== selections.current()) return true;
      if (channel) openChannel({ ...channel, peer_name: listed?.peer_name ?? channel.peer_name }, jump);
      return !!channel;
    };

    const adoptHome = (slug: string, ensure?: typeof requestHomeConversation) => {
      const open = (conversationId: string) => {
        rememberConversation(slug, conversationId);
        change({ conversationId, adoptedId: conversationId });
      };
      return adoption.adopt(slug, open, ensure);
    };

    const showAgent = (agent: AgentConfig, view: ShellView) => {
      const start = agentStart(agent.slug);
      latest.current.onAgentSelect(agent);
      const awaitsHome = !start.conversationId && agent.slug !== ORCHESTRATOR_SLUG;
      select({ ...start, view, awaitsHome });
      if (awaitsHome) adoptHome(agent.slug);
      else adoption.bump();
    };

    const openAgent = (agent: AgentConfig) => {
      pushRecentAgent(agent.slug);
      showAgent(agent, "home");
    };

    /** The same agent again. What has become of a new conversation meanwhile is on screen only while nothing covers it. */
    const returnTo = (view: ShellView) => {
      const { selection: now } = latest.current;
      const isCovered = now.view !== "home" || now.activity !== null;
      const begun = isCovered && now.startedId ? { conversationId: now.startedId } : {};
      select({ view, activity: null, channel: null, ...begun });
    };

    const openOssen = (session?: Partial<Selection["ossen"]>) => {
      selections.next();
      setSelection((before) => ({
        ...before,
        view: isOssenShown(before, latest.current.activeAgent) ? before.view : "ossen",
        activity: null,
        channel: null,
        ossen: { ...before.ossen, ...session },
        opened: before.opened + 1,
      }));
    };

    const restore = (place: ShellPlace) => {
      const { agents, activeAgent: shownAgent, known } = latest.current;
      const { view } = place;
      if (place.activity) return select({ view, activity: "all" });
      if (place.channelSlug) {
        const channel = known.find(({ slug }) => slug === place.channelSlug);
        const left = placeLeftIn(place.channelSlug);
        return channel ? openChannel(channel, left) : void openChannelBySlug(place.channelSlug, left);
      }
      const agent = agents.find(({ slug }) => slug === place.agentSlug);
      if (agent && agent.slug !== shownAgent?.slug) return showAgent(agent, view);
      returnTo(view);
    };

    return {
      openChannel,
      openChannelBySlug,
      openAgent,
      openAgentAt(agent: AgentConfig, conversationId: string) {
        if (agent.slug !== ORCHESTRATOR_SLUG) rememberConversation(agent.slug, conversationId);
        openAgent(agent);
        change({ conversationId });
      },
      restore,
      openHome: () => returnTo("home"),
      openActivity(tab: ActivityTab = "all") {
        leaveActivityPlace();
        select({ activity: tab });
      },
      /** The first channel, where it was left. */
      openChannels() {
        const channels = latest.current.known.filter((channel) => !isDirectMessage(channel));
        const channel = channels.find(isMember) ?? channels[0];
        if (channel) openChannel(channel, placeLeftIn(channel.slug));
        else select({ view: "channels", activity: null });
      },
      /** A view over which the channel stays as it is. */
      openView(view: ShellView) {
        const { channel, view: shown, activity } = latest.current.selection;
        const isOnScreen = shown === "channels" && activity === null;
        // It is where it was left, not where somebody once jumped to in it.
        const left = channel && { channel: channel.channel, ...placeLeftIn(channel.channel.slug) };
        select({ view, activity: null, channel: isOnScreen ? channel : left });
      },
      /** A view of its own, which the channel does not outlive. */
      openViewAlone: (view: ShellView) => select({ view, activity: null, channel: null }),
      /** The user is no longer in the channel. */
      closeChannel(slug: string) {
        const { view, channel } = latest.current.selection;
        if (channel?.channel.slug !== slug) return;
        if (view === "channels") returnTo("home");
        else change({ channel: null });
      },

      openOssen: () => select({ view: "ossen", activity: null, channel: null }),
      openNewOssenChat() {
        const { chatKey } = latest.current.selection.ossen;
        openOssen({ conversationId: null, startedId: null, title: "", chatKey: chatKey + 1 });
      },
      openOssenSession: (conversationId: string, title: string) =>
        openOssen({ conversationId, startedId: null, title }),
      onOssenStarted: (startedId: string) =>
        setSelection((before) => ({ ...before, ossen: { ...before.ossen, startedId } })),

      openProject(projectId: string | null) {
        adoption.bump();
        select({ ...(projectId && UNCOVERED), projectId, conversationId: null, composing: false });
      },
      openConversation(conversationId: string) {
        adoption.bump();
        const { activeAgent: agent, selection: now } = latest.current;
        if (agent && !now.projectId) rememberConversation(agent.slug, conversationId);
        select({ ...UNCOVERED, conversationId, composing: false });
      },
      startConversation() {
        adoption.newEpisode();
        const { activeAgent: agent, selection: now } = latest.current;
        const isHome = agent !== null && agent.slug !== ORCHESTRATOR_SLUG && !now.projectId;
        if (isHome) rememberConversation(agent.slug, null);
        select({ ...UNCOVERED, conversationId: null, composing: !isHome, episode: now.episode + 1 });
      },
      /** Begins anew with the same agent, in the same project. */
      startEpisode() {
        adoption.newEpisode();
        select({ conversationId: null, episode: latest.current.selection.episode + 1 });
      },
      /** Asks once more for the home conversation that a chat awaits. Null when there is none; raises without an answer. */
      findHome: (slug: string) => adoptHome(slug, requestHomeConversation),
      /** The chat has made a conversation of what the user wrote. `isKept`: the agent opens on it from now on. */
      onConversationStarted(startedId: string, isKept: boolean) {
        adoption.bump();
        const agent = latest.current.activeAgent;
        if (agent && isKept) rememberConversation(agent.slug, startedId);
        change({ startedId });
      },
      onConversationDeleted: forgetConversation,
      /** There is no such conversation: where it would stand, the agent's chat opens as it does by itself. */
      leaveConversation(agent: AgentConfig, conversationId: string) {
        forgetConversation(conversationId);
        const { view, activity, conversationId: open, ossen } = latest.current.selection;
        const isOnScreen = view === "home" && !activity;
        if (open === conversationId) isOnScreen ? showAgent(agent, view) : change({ conversationId: null });
        if (ossen.conversationId === conversationId)
          change({ ossen: { ...ossen, conversationId: null, title: "", chatKey: ossen.chatKey + 1 } });
      },

      bumpHome: adoption.bump,
      setProject: (projectId: string | null) => change({ projectId }),
      setConversation: (conversationId: string | null) => change({ conversationId }),
      setComposing: (composing: boolean) => change({ composing }),
    };
  }, [selections, adoption]);

  return { selection, selections, ...actions };
}

export type ShellSelection = ReturnType<typeof useShellSelection>;
