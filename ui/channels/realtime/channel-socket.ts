import { bridge, newClientRequestId, refreshUserToken } from "@core";
import type { ChannelCommand, ChannelEvent, ConnectionChange, MessagePicture } from "@shared/bridge";
import { createStore, type StoreApi } from "zustand/vanilla";
import {
  type AskUserAnswer,
  type PendingPermission,
  parkKey,
  questionParkKey,
  setParkedApproval,
  syncParkedApprovals,
  toAskUserResponse,
} from "../../agents";
import { editName, keepUnsentText } from "../drafts";
import { type ChannelMessage, isOptimisticId } from "../record";
import { applyFrame } from "./apply-frame";
import { followChannels, heardSoFar, isPresenceKnown, openPermissionRequests } from "./background";
import { type ChannelCallbacks, callBack } from "./channel-callbacks";
import { type ChannelLiveFrame, type LiveFrameOf, parseChannelFrame, parsePendingApprovalRef } from "./channel-frames";
import { type ChannelSocketState, INITIAL_CHANNEL_STATE, withEntry, withoutEntry } from "./channel-socket-state";
import { createMessageChanges } from "./message-changes";
import { createMessageSends } from "./message-sends";
import { createPendingCommandStore } from "./pending-commands";
import { createPermissionPrompts } from "./permission-prompts";
import { createReconnectSettle } from "./reconnect-settle";
import { createStreamSeqTracker, isStreamSeq } from "./stream-seq-tracker";
import { createTimers } from "./timers";
import type { MessageAuthor } from "./unsent-messages";
import { sendAnswer } from "./waiting-answers";

export const TYPING_TTL_MS = 3_000;
export const TOOL_RESULT_TTL_MS = 3_000;
const TYPING_LAG_MS = 600;
const OFFLINE_AFTER_DROPS = 3;
/** Not every engine acknowledges a form; each tells at once when it refuses one. */
const SUBMIT_REFUSED_WITHIN_MS = 2_000;
const MAX_PENDING_APPROVALS = 200;

type MessagesUpdate = ChannelMessage[] | ((messages: ChannelMessage[]) => ChannelMessage[]);

/**
 * Those that give a promise tell whether the frame went out: without an open socket the host drops it. A form, an edit and
 * a deletion raise the engine's reason when it refuses them.
 */
export interface ChannelSocketActions {
  /** Gives the key under which the message goes out. */
  send(text: string, parentId?: string | null, alsoSendToChannel?: boolean, pictures?: MessagePicture[]): string;
  retrySend(id: string): void;
  sendTyping(): void;
  react(messageId: string, emoji: string): void;
  unreact(messageId: string, emoji: string): void;
  markRead(): void;
  respondToAskUser(requestId: string, reply: AskUserAnswer): void;
  respondToClaudePermission(key: string, behavior: "allow" | "deny"): void;
  cancelAgentRun(agentSlug: string, parentId?: string | null): void;
  sessionPause(sessionId: string): Promise<boolean>;
  sessionResume(sessionId: string): Promise<boolean>;
  sessionCancel(sessionId: string): Promise<boolean>;
  search(query: string, limit: number, authorType?: "user" | "agent"): Promise<boolean>;
  generateDigest(hours: number): Promise<boolean>;
  sendBlockSubmit(blockId: string, values: object, messageId?: string, agentSlug?: string): Promise<boolean>;
  /** Tells whether the message is gone. A row that was never sent just goes. */
  deleteMessage(id: string): Promise<boolean>;
  /** Tells whether the message has the new text. */
  editMessage(id: string, text: string): Promise<boolean>;
  setMessages(update: MessagesUpdate): void;
  /** After the history was loaded again: what only live frames had told may be out of date. */
  forgetLiveState(): void;
}

export interface ChannelSocket {
  slug: string;
  store: StoreApi<ChannelSocketState>;
  actions: ChannelSocketActions;
  setUser(user: MessageAuthor): void;
  /** What coding agents had asked before anybody here listened. */
  askPermissions(requests: readonly PendingPermission[]): void;
  /** Follows the channel's frames; gives the way to stop. */
  start(callbacks: ChannelCallbacks, onAnswered: (requestId: string) => void): () => void;
  /** The channel is left: ends every timer and waiting mark. */
  close(): void;
}

/** One channel as its screen sees it. The host owns the socket; this keeps what its frames say and sends commands. */
export function createChannelSocket(slug: string): ChannelSocket {
  const store = createStore<ChannelSocketState>(() => ({ ...INITIAL_CHANNEL_STATE, ...heardSoFar(slug) }));
  const { getState, setState } = store;
  const tracker = createStreamSeqTracker();
  const commands = createPendingCommandStore();
  const fading = createTimers();
  let user: MessageAuthor = { id: "", name: "" };
  let drops = 0;
  let isFirstAttach = true;
  let hasHistory = false;

  const sendFrame = async (frame: ChannelCommand): Promise<boolean> => {
    const answer = await bridge()
      ?.sendWsEvent?.(slug, frame)
      .catch(() => null);
    return !!answer?.ok && answer.sent;
  };
  /** Sent again after a reconnect until the engine has acknowledged it. What never went out waits in any case. */
  const sendKeyed = (command: ChannelCommand): void => {
    const clientRequestId = newClientRequestId();
    const frame = { ...command, clientRequestId };
    if (tracker.capable) commands.add(clientRequestId, frame);
    void sendFrame(frame).then((isSent) => {
      if (!isSent) commands.add(clientRequestId, frame);
    });
  };

  const sends = createMessageSends(slug, store);
  const changes = createMessageChanges(sendFrame);
  const prompts = createPermissionPrompts(
    slug,
    store,
    (id) => id === user.id,
    (requestId, behavior) => sendKeyed({ type: "claude_permission_response", requestId, behavior }),
  );
  const requestResync = () => setState(({ historyResync }) => ({ historyResync: historyResync + 1 }));
  const settle = createReconnectSettle({
    setReconnecting: (on) => setState({ connectionState: on ? "reconnecting" : "connected" }),
    resendPending() {
      for (const frame of commands.due()) void sendFrame(frame);
      sends.restore(user);
      changes.repeat();
    },
    requestResync,
  });

  const onConnected = ({ resumeSince, streamSeq, pendingApprovals }: LiveFrameOf<"connected">) => {
    drops = 0;
    if (isStreamSeq(resumeSince) && isStreamSeq(streamSeq)) settle.begin();
    else {
      settle.finish();
      // Between a history that is there already and the first connection somebody may have written.
      const isLate = isFirstAttach && isStreamSeq(streamSeq) && hasHistory;
      if (isStreamSeq(resumeSince) || isLate) requestResync();
    }
    if (isStreamSeq(streamSeq)) isFirstAttach = false;
    const parked = pendingApprovals
      ?.slice(0, MAX_PENDING_APPROVALS)
      .flatMap((ref) => parsePendingApprovalRef(ref) ?? []);
    if (parked) syncParkedApprovals(slug, parked);
  };

  const onRefusal = ({ error, code, clientRequestId }: LiveFrameOf<"error">) => {
    const reason = [error, code].find((value) => typeof value === "string" && value.trim() !== "");
    const text = typeof reason === "string" ? reason : "";
    // The first attempt is still being applied; its own acknowledgement follows.
    if (text === "idempotency_in_progress") return void commands.settle(clientRequestId);
    console.error("[ChannelWS]", text);
    if (sends.refuse(text, clientRequestId)) commands.settle(clientRequestId);
    if (clientRequestId === undefined) changes.refuse(text);
  };

  // An agent that has asked stands still: that is no lost connection, however long it takes.
  store.subscribe(({ pendingAskUsers }, before) => {
    if (pendingAskUsers === before.pendingAskUsers) return;
    for (const { requestId, agentSlug, resolved } of pendingAskUsers.values())
      if (agentSlug) setParkedApproval(slug, questionParkKey(requestId), !resolved, agentSlug);
  });

  const stopTyping = (typist: string) =>
    setState((state) =>
      state.typingUsers.has(typist) ? { typingUsers: withoutEntry(state.typingUsers, typist) } : state,
    );
  const noteTyping = ({ userId: typist, userName, parentId }: LiveFrameOf<"typing">) => {
    // The sign lags behind the keys: right after a message it still speaks of that message.
    if (typist === user.id || fading.has(`wrote:${typist}`)) return;
    setState(({ typingUsers }) => ({ typingUsers: withEntry(typingUsers, typist, { name: userName, parentId }) }));
    const name = `typing:${typist}`;
    if (!fading.has(name)) fading.start(name, TYPING_TTL_MS, () => stopTyping(typist));
  };

  /** What a frame sets off besides its change of the state. */
  const react = (frame: ChannelLiveFrame, onAnswered: (requestId: string) => void) => {
    switch (frame.type) {
      case "connected":
        return onConnected(frame);
      case "replay_complete":
      case "cursor_expired":
        return settle.finish();
      case "command_ack":
        commands.settle(frame.clientRequestId);
        if (frame.applied !== false) changes.settle(`command_ack:${frame.clientRequestId}`);
        return frame.commandType === "channel.message" ? sends.acknowledge(frame) : undefined;
      case "pictures_refused":
        return sends.dropPictures(frame);
      case "error":
        return onRefusal(frame);
      case "message":
        sends.receive(frame);
        if (frame.authorType === "user") fading.start(`wrote:${frame.authorId}`, TYPING_LAG_MS, () => undefined);
        return stopTyping(frame.authorId);
      case "message_edited":
      case "message_deleted":
        return changes.settle(`${frame.type}:${frame.messageId}`);
      case "typing":
        return noteTyping(frame);
      case "agent_tool_result":
        return fading.start(`tool:${frame.agentSlug}`, TOOL_RESULT_TTL_MS, () =>
          setState(({ activeToolCalls }) =>
            activeToolCalls.get(frame.agentSlug)?.toolName === frame.toolName
              ? { activeToolCalls: withoutEntry(activeToolCalls, frame.agentSlug) }
              : {},
          ),
        );
      case "agent_complete":
        return prompts.cancelOfAgent(frame.agentSlug, "turn_ended");
      case "ask_user_resolved":
        return onAnswered(frame.requestId);
      case "approval_pending":
      case "approval_resolved": {
        const ref = parsePendingApprovalRef(frame);
        return ref
          ? setParkedApproval(
              slug,
              parkKey(ref.approvalId),
              frame.type === "approval_pending",
              ref.agentSlug ?? undefined,
            )
          : undefined;
      }
      case "claude_permission_request":
        return prompts.ask(frame);
      case "claude_permission_resolved":
        return prompts.resolve(frame);
      case "claude_permission_cancelled":
        return prompts.cancel(frame.requestId);
      case "session_complete":
      case "session_deleted":
        return prompts.cancelOfSession(frame.sessionId);
    }
  };

  const onConnectionChange = (change: ConnectionChange) => {
    if (change.slug !== slug) return;
    setState({ connected: change.connected });
    if (change.connected) {
      drops = 0;
      if (change.resuming === true) settle.begin();
      else setState({ connectionState: "connected" });
      return;
    }
    settle.cancel();
    // The socket may have failed because the token ran out: the next attempt then has a fresh one.
    if (drops === 0) void refreshUserToken().catch(() => false);
    drops += 1;
    setState({ connectionState: drops >= OFFLINE_AFTER_DROPS ? "offline" : "reconnecting" });
  };

  const isConnected = async () => (await bridge()?.getConnectionStates?.())?.[slug] === "connected";
  const checkConnection = async (isStopped: () => boolean) => {
    // The host says again who is there when a page has not heard it.
    if (!(await isConnected()) || !isPresenceKnown(slug)) {
      await bridge()?.refreshChannels?.({ slug, dedupe: true });
      if (!(await isConnected())) return isStopped() ? undefined : setState({ connected: false });
    }
    if (!isStopped()) setState({ connected: true, connectionState: "connected" });
  };

  const actions: ChannelSocketActions = {
    send: (...message) => sends.send(user, ...message),
    retrySend: sends.retry,
    sendTyping: () => void bridge()?.sendTyping?.(slug),
    react: (messageId, emoji) => void bridge()?.sendReaction?.(slug, messageId, emoji),
    unreact: (messageId, emoji) => void bridge()?.removeReaction?.(slug, messageId, emoji),
    markRead: () => void bridge()?.markRead?.(slug),
    respondToAskUser: (requestId, reply) => sendAnswer(slug, newClientRequestId(), toAskUserResponse(requestId, reply)),
    respondToClaudePermission(key, behavior) {
      const requestId = getState().pendingPermissions.get(key)?.rawRequestId ?? key;
      sendKeyed({ type: "claude_permission_response", requestId, behavior });
    },
    cancelAgentRun(agentSlug, parentId = null) {
      sendKeyed({ type: "agent_stop", agentSlug, parentId });
      prompts.cancelOfAgent(agentSlug, "stopped");
    },
    sessionPause: (sessionId) => sendFrame({ type: "session_pause", sessionId }),
    sessionResume: (sessionId) => sendFrame({ type: "session_resume", sessionId }),
    async sessionCancel(sessionId) {
      const sent = await sendFrame({ type: "session_cancel", sessionId });
      if (sent) prompts.cancelOfSession(sessionId);
      return sent;
    },
    search: (query, limit, authorType) => sendFrame({ type: "search", query, limit, authorType }),
    generateDigest: (hours) => sendFrame({ type: "generate_digest", hours }),
    sendBlockSubmit: (blockId, values, messageId, agentSlug) => {
      const clientRequestId = newClientRequestId();
      const frame = { type: "block_submit", blockId, values, messageId, agentSlug, clientRequestId };
      return changes.make(frame, `command_ack:${clientRequestId}`, SUBMIT_REFUSED_WITHIN_MS);
    },
    async deleteMessage(id) {
      if (isOptimisticId(id)) {
        sends.discard(id);
        return true;
      }
      // With the message goes what its author would have made of it.
      keepUnsentText(editName(id), null);
      return changes.make({ type: "message_delete", messageId: id }, `message_deleted:${id}`);
    },
    async editMessage(id, text) {
      const content = text.trim();
      if (!content) return false;
      return changes.make({ type: "message_edit", content, messageId: id }, `message_edited:${id}`);
    },
    setMessages(update) {
      hasHistory = true;
      setState(({ messages }) => ({ messages: typeof update === "function" ? update(messages) : update }));
    },
    forgetLiveState() {
      const { streamingAgents, activeToolCalls, reactionsByMessage, editsByMessage } = INITIAL_CHANNEL_STATE;
      setState({ streamingAgents, activeToolCalls, reactionsByMessage, editsByMessage });
    },
  };

  return {
    slug,
    store,
    actions,
    setUser(next) {
      user = next;
    },
    askPermissions(requests) {
      for (const { waitedMs, ...request } of requests) prompts.ask(request, waitedMs);
    },
    start(callbacks, onAnswered) {
      const { onChannelEvent, onConnectionChange: onChange } = bridge() ?? {};
      if (!slug || !onChannelEvent) return () => undefined;
      let stopped = false;
      followChannels();
      void checkConnection(() => stopped).catch(() => undefined);

      const onEvent = (event: ChannelEvent) => {
        if (event.slug && event.slug !== slug) return;
        const { drop, resync } = tracker.observe(event);
        if (drop) return;
        if (tracker.capable && !getState().cursorReplay) setState({ cursorReplay: true });
        if (resync) requestResync();
        const frame = parseChannelFrame(event);
        if (!frame) return;
        setState((state) => applyFrame(state, frame));
        react(frame, onAnswered);
        callBack(callbacks, frame, user.id);
      };
      const unsubscribe = [onChannelEvent(onEvent), onChange?.(onConnectionChange)];
      // Frames may have come since the screen was made.
      setState(heardSoFar(slug));
      sends.restore(user);
      for (const { request, askedAt } of openPermissionRequests(slug)) prompts.ask(request, Date.now() - askedAt);
      return () => {
        stopped = true;
        for (const end of unsubscribe) end?.();
        settle.cancel();
      };
    },
    close() {
      sends.clear();
      changes.clear();
      prompts.clear();
      fading.clear();
    },
  };
}
