/*
 * Joins the hooks of one channel's screen into a single object for its components. The socket
 * comes first, because its messages and connection state feed the history, the people, the unread
 * mark, the panes and the message handlers. Control runs the other way: jumps, shell requests and
 * row actions end in openThread or openTab, which change the pane stack and the tab. Who takes no
 * part in the channel gets no socket, and the tabs are renewed on a timer instead.
 */
import { useVisibleInterval } from "@core";
import { useEffect, useLayoutEffect, useMemo, useState } from "react";
import { useChannelAgentTurns } from "../../agents";
import { type MessageRowContext, useStableCallback } from "../list";
import type { ProfileTarget } from "../members";
import { leaveChannelMembership, meetChannel, useChannelSocket, useHistoryResync } from "../realtime";
import { hasBeenConnected } from "../realtime/background";
import { setChannelOnScreen, setOpenChannel } from "../realtime/channel-on-screen";
import {
  type AskAgentItem,
  type Channel,
  type ChannelMessage,
  type ChannelUser,
  type KnownChannel,
  type Skin,
  selectTopLevelMessages,
  takesPart,
} from "../record";
import type { ChannelTabKey } from "../top-bar";
import { notePlaceIn } from "./place-left";
import { useAgentInvokes } from "./use-agent-invokes";
import { useChannelDetail } from "./use-channel-detail";
import { READER_REFRESH_MS, useChannelHistory } from "./use-channel-history";
import { useChannelPeople } from "./use-channel-people";
import { useJumps } from "./use-jumps";
import { useKnownChannels } from "./use-known-channels";
import { useMessageHandlers } from "./use-message-handlers";
import { useMessageSender } from "./use-message-sender";
import { usePaneRow } from "./use-pane-row";
import { useReachableAgents } from "./use-reachable-agents";
import { useShellJumps } from "./use-shell-jumps";
import { useTabNews } from "./use-tab-news";
import { useUnreadBoundary } from "./use-unread-boundary";
import { useViewContext } from "./use-view-context";
import { useViewToast } from "./use-view-toast";

export interface ChannelViewProps {
  /** "div" where it is a part of another screen. */
  as?: "main" | "div";
  channel: Channel;
  currentUser: ChannelUser | null;
  /**
   * Alone it is the message to go to. Together with jumpToThreadRootId it is the reply to show
   * inside that thread.
   */
  jumpToMessageId?: string | null;
  jumpToThreadRootId?: string | null;
  /** Another number repeats the jump. */
  jumpToken?: number;
  /** Where somebody goes on who comes back. */
  firstTab?: ChannelTabKey;
  /**
   * Left out, it counts as "classic"; only "new" turns isNew on.
   */
  skin?: Skin;
  /** Without it the view loads its own. */
  knownChannels?: KnownChannel[];
  /** Hands a question about a message, a pin, a bookmark or a file to an agent. */
  onAskAgent?: (item: AskAgentItem) => void;
  /** Opens an agent's chat by its slug. */
  onOpenAgent?: (slug: string) => void;
}

/**
 * The cast is needed because an empty array would be inferred as never[], and the state could then
 * take no real results.
 */
const NO_SEARCH = { query: "", results: [] as unknown[], total: 0 };

/** All that a channel's screen knows and can do. Its components only draw it. */
export function useChannelScreen(props: ChannelViewProps) {
  const { channel, currentUser, skin = "classic", onAskAgent } = props;
  const { slug, id } = channel;
  // Before anybody sees what stands in the box.
  useLayoutEffect(() => meetChannel({ slug, id }), [slug, id]);
  const isNew = skin === "new";
  const joined = takesPart(channel);
  const userId = currentUser?.id ?? "";
  const showToast = useViewToast();

  const opensRoom = channel.type === "task_room";
  // Read on the first render only, so a later change of firstTab doesn't move an open screen.
  // Without firstTab a task_room starts on "room" and any other channel on "messages".
  const [tab, setTab] = useState<ChannelTabKey>(props.firstTab ?? (opensRoom ? "room" : "messages"));
  const news = useTabNews();

  const [search, setSearch] = useState(NO_SEARCH);
  const [latestDigest, setLatestDigest] = useState<unknown>(null);
  // Membership alone doesn't enable the socket: without a currentUser it stays off even where
  // joined is true.
  const realtime = useChannelSocket({
    channelSlug: slug,
    channelId: id,
    userId,
    userName: currentUser?.name,
    enabled: joined && currentUser !== null,
    ...news.callbacks,
    // Each answer replaces the whole state, so a query never stands beside the results or the
    // total of another one.
    onSearchResults: (query, results, total) => setSearch({ query, results, total }),
    onDigestGenerated: setLatestDigest,
  });
  const { messages, connected } = realtime;
  useHistoryResync(realtime.connectionState, realtime.cursorReplay, realtime.historyResync, news.renewAll);
  // A reader gets no events that would raise the change numbers of the tabs, so all of them are
  // renewed at this interval.
  useVisibleInterval(news.renewAll, READER_REFRESH_MS, !joined);
  // Starts true if the channel was connected before this mount, and no later loss of the
  // connection sets it back.
  const [hasConnected, setHasConnected] = useState(() => hasBeenConnected(slug));
  // Set while rendering and not in an effect, so React renders again before anything with the old
  // value is shown. The check of hasConnected keeps this from looping.
  if (connected && !hasConnected) setHasConnected(true);
  const isLooking = tab === "messages";
  // The channel counts as on screen only while its messages tab is chosen. On a change of slug
  // React runs the old cleanup before the new effect, so null doesn't overwrite the new slug.
  useEffect(() => {
    if (!isLooking) return;
    setChannelOnScreen(slug);
    return () => setChannelOnScreen(null);
  }, [slug, isLooking]);
  // Unlike the effect above this one ignores the tab: the channel stays the open one on all of its
  // tabs.
  useEffect(() => {
    setOpenChannel(slug);
    return () => setOpenChannel(null);
  }, [slug]);

  const history = useChannelHistory(slug, joined, realtime);
  // A reader has no connection; only the history is asked for again until it comes.
  const isReachable = joined ? connected : history.loaded && !history.failed;
  const detail = useChannelDetail({ slug, isMember: joined, userId, realtime, isReachable });
  const { members } = detail;
  const known = useKnownChannels(props.knownChannels);
  const turns = useChannelAgentTurns(slug);
  // Needs the members from the detail and the agents' turns, so it has to come after both.
  const people = useChannelPeople(slug, members, userId, realtime, turns);
  const reachable = useReachableAgents(realtime.reachabilityEnabled, members);
  useAgentInvokes(slug, realtime.typingUsers, people.agentMembers);

  const unread = useUnreadBoundary({
    slug,
    isMember: joined,
    hasMarks: isNew,
    messages: realtime.messages,
    markRead: realtime.markRead,
    onError: showToast,
  });

  // The three functions named here stay inside this hook. What remains in row is spread into the
  // result, so a field added to usePaneRow reaches the components by itself.
  const { panes, uncoverTab, uncoverThread, closeCovering, ...row } = usePaneRow({
    slug,
    isNew,
    isMember: joined,
    tab,
    deletedIds: realtime.deletedIds,
  });
  useViewContext(channel, panes.thread, tab);
  // The effect below goes by the id, so another object for the same thread doesn't note the place
  // again.
  const threadId = panes.thread?.id;
  useEffect(() => {
    // A thread is noted only with the tab that shows it. With thread "t1" open, "messages" notes
    // "t1" and "room" notes null.
    notePlaceIn(slug, { tab, threadRootId: (tab === "messages" && threadId) || null });
  }, [slug, tab, threadId]);
  // Tabs are changed through here and not by setTab alone: otherwise a pane could go on covering
  // the new tab in a small window, and the tab would keep its badge.
  const openTab = useStableCallback((next: ChannelTabKey) => {
    uncoverTab();
    setTab(next);
    news.onTabOpened(next);
  });

  // Knows only the messages that are loaded. Undefined means that one isn't in the list, not that
  // it doesn't exist.
  const findMessage = useStableCallback((id: string) => messages.find((message) => message.id === id));
  // A thread shows only beside the messages, so that tab is chosen first. Then uncoverThread
  // closes an artifact or session details that would hide the thread in a narrow row.
  const openThread = useStableCallback((parent: ChannelMessage, replyId?: string) => {
    openTab("messages");
    uncoverThread();
    // The nonce makes a second request for the same reply differ from the first, though the id is
    // equal.
    panes.open({ kind: "thread", parent, reply: replyId ? { id: replyId, nonce: performance.now() } : null });
  });
  const { jump, jumpRequest, onJumpUnresolved } = useJumps({
    slug,
    historyFailed: history.failed,
    findMessage,
    loadAround: history.loadAround,
    openThread,
    // openTab alone isn't enough: it leaves a thread on the stack, and in a small window that
    // thread would still cover the list.
    showList() {
      closeCovering();
      openTab("messages");
    },
    onUnresolved: () => showToast("Message not loaded — it may be older than recent history"),
  });
  // A failed history is passed on as not loaded, so a thread that the shell asks for waits until
  // the history is really there.
  useShellJumps({
    slug,
    request: { messageId: props.jumpToMessageId, threadRootId: props.jumpToThreadRootId, token: props.jumpToken },
    historyLoaded: history.loaded && !history.failed,
    findMessage,
    openThread,
    jump,
  });

  const { handlers, pinsVersion, orTell } = useMessageHandlers({
    slug,
    isMember: joined,
    isNew,
    realtime,
    agentMembers: people.agentMembers,
    findMessage,
    openThread,
    openArtifact: row.openArtifact,
    markUnread: unread.markUnread,
    onAskAgent,
    showToast,
  });
  const { canModerate, onlineUserIds } = people;
  // The messages are left out on purpose of this object: a new message by itself doesn't change
  // the context that all rows share.
  const context = useMemo(
    (): MessageRowContext => ({
      skin,
      currentUserId: userId,
      canModerate,
      channelSlug: slug,
      members,
      onlineUserIds,
      knownChannelSlugs: known.slugs,
      handlers,
    }),
    [skin, userId, canModerate, slug, members, onlineUserIds, known.slugs, handlers],
  );

  const leave = useStableCallback(async () => {
    if (!(await leaveChannelMembership(slug, userId))) showToast("Could not leave channel — try again later");
  });
  const openProfile = useStableCallback((target: ProfileTarget) => panes.open({ kind: "profile", ...target }));

  // The props come first so that later fields win: skin, for one, is then "classic" and not
  // undefined.
  return {
    ...props,
    slug,
    skin,
    isNew,
    joined,
    userId,
    tab,
    openTab,
    news,
    search,
    latestDigest,
    realtime,
    shownMessages: useMemo(() => selectTopLevelMessages(messages, skin), [messages, skin]),
    detail,
    history,
    known,
    turns,
    people,
    unread,
    panes,
    ...row,
    sessionActions: {
      onPause: (id: string) => void orTell(realtime.sessionPause(id)),
      onCancel: (id: string) => void orTell(realtime.sessionCancel(id)),
      onResume: (id: string) => void orTell(realtime.sessionResume(id)),
    },
    jump,
    jumpRequest,
    onJumpUnresolved,
    openThread,
    openProfile,
    context,
    // Frames that were missed may have been about pins.
    pinsVersion: pinsVersion + history.reloads,
    orTell,
    leave,
    sendMessage: useMessageSender(realtime.send, showToast),
    /** What every composer of the channel offers. */
    composer: {
      onTyping: realtime.sendTyping,
      // A box that goes dead under somebody's fingers loses what they type. The host keeps what is sent meanwhile.
      connected: hasConnected,
      agentMembers: people.agentMembers,
      mentionableMembers: people.mentionableMembers,
      channels: known.channels,
      ...reachable,
    },
  };
}

/**
 * Derived from the hook, so a field added to the result is typed for the components without a
 * second list.
 */
export type ChannelScreen = ReturnType<typeof useChannelScreen>;
