import { bridge, newClientRequestId } from "@core";
import type { ChannelCommand, ChannelEvent } from "@shared/bridge";
import { tooLongWords } from "@shared/message-length";
import { createStore, type StoreApi } from "zustand/vanilla";
import { type AskUserAnswer, type PendingPermission, toAskUserResponse } from "../../agents";
import { editName, keepUnsentText, unsentText } from "../drafts";
import { type ChannelMessage, isOptimisticId } from "../record";
import { applyFrame, withoutMessages } from "./apply-frame";
import { followChannels, heardSoFar, openPermissionRequests } from "./background";
import { type ChannelCallbacks, callBack } from "./channel-callbacks";
import { createChannelConnection } from "./channel-connection";
import { type ChannelLiveFrame, type LiveFrameOf, parseChannelFrame } from "./channel-frames";
import { type ChannelSocketState, INITIAL_CHANNEL_STATE } from "./channel-socket-state";
import { giveBackWords } from "./deleted-messages";
import { createFadingSigns } from "./fading-signs";
import { followLeftEdit } from "./left-edits";
import { createMessageChanges } from "./message-changes";
import { createMessageSends, SEND_CONFIRM_TIMEOUT_MS, type SentPicture } from "./message-sends";
import { parkAtStart, parkForApproval, parkWhileAsking } from "./parked-agents";
import { createPendingCommandStore } from "./pending-commands";
import { createPermissionPrompts } from "./permission-prompts";
import { createStreamSeqTracker } from "./stream-seq-tracker";
import type { MessageAuthor } from "./unsent-messages";
import { sendAnswer } from "./waiting-answers";

/** Not every engine acknowledges a form; each tells at once when it refuses one. */
const SUBMIT_REFUSED_WITHIN_MS = 2_000;

type MessagesUpdate = ChannelMessage[] | ((messages: ChannelMessage[]) => ChannelMessage[]);

/**
 * Those that give a promise tell whether the frame went out: without an open socket the host drops it. A form, an edit and
 * a deletion raise the engine's reason when it refuses them.
 */
export interface ChannelSocketActions {
  /** Gives the key under which the message goes out. */
  send(text: string, parentId?: string | null, alsoSendToChannel?: boolean, pictures?: SentPicture[]): string;
  retrySend(id: string): void;
  sendTyping(): void;
  /** The host keeps these two until the engine has them. */
  react(messageId: string, emoji: string): true;
  unreact(messageId: string, emoji: string): true;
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
  /** Tells whether the message is gone, or goes as soon as the engine hears of it. A row that was never sent just goes. */
  deleteMessage(id: string): Promise<boolean>;
  /** Tells whether the message has the new text. */
  editMessage(id: string, text: string): Promise<boolean>;
  setMessages(update: MessagesUpdate): void;
  /** Messages that were deleted without a frame that has told of it here. */
  noteDeleted(ids: readonly string[]): void;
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
  const signs = createFadingSigns(store);
  let user: MessageAuthor = { id: "", name: "" };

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
  parkWhileAsking(slug, store);
  const connection = createChannelConnection(slug, store, () => {
    for (const frame of commands.due()) void sendFrame(frame);
    sends.restore(user);
    changes.repeat();
  });

  const onRefusal = ({ error, code, clientRequestId }: LiveFrameOf<"error">) => {
    const reason = [error, code].find((value) => typeof value === "string" && value.trim() !== "");
    const text = typeof reason === "string" ? reason : "";
    // The first attempt is still being applied; its own acknowledgement follows.
    if (text === "idempotency_in_progress") return void commands.settle(clientRequestId);
    console.error("[ChannelWS]", text);
    if (sends.refuse(text, clientRequestId)) commands.settle(clientRequestId);
    if (clientRequestId === undefined) changes.refuse(text);
  };

  /** What a frame sets off besides its change of the state. */
  const react = (frame: ChannelLiveFrame, onAnswered: (requestId: string) => void) => {
    switch (frame.type) {
      case "connected":
        connection.attached(frame);
        return parkAtStart(slug, frame);
      case "replay_complete":
      case "cursor_expired":
        return connection.replayed();
      case "command_ack":
        commands.settle(frame.clientRequestId);
        if (frame.applied !== false) changes.settle(`command_ack:${frame.clientRequestId}`);
        // It is shown as given already.
        else if (frame.commandType === "react") connection.requestResync();
        return frame.commandType === "channel.message" ? sends.acknowledge(frame) : undefined;
      case "pictures_refused":
        // Those that nobody has taken back are shown as not sent.
        return sends.dropPictures(frame) ? sends.restore(user) : undefined;
      case "error":
        return onRefusal(frame);
      case "message":
        sends.receive(frame);
        return signs.wrote(frame);
      case "message_edited":
      case "message_deleted":
        return changes.settle(`${frame.type}:${frame.messageId}`);
      case "typing":
        return frame.userId === user.id ? undefined : signs.typing(frame);
      case "agent_tool_result":
        return signs.usedTool(frame);
      case "agent_complete":
        return prompts.cancelOfAgent(frame.agentSlug, "turn_ended");
      case "ask_user_resolved":
        return onAnswered(frame.requestId);
      case "approval_pending":
      case "approval_resolved":
        return parkForApproval(slug, frame);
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

  const actions: ChannelSocketActions = {
    send: (...message) => sends.send(user, ...message),
    retrySend: sends.retry,
    sendTyping: () => void bridge()?.sendTyping?.(slug),
    react(messageId, emoji) {
      void bridge()?.sendReaction?.(slug, messageId, emoji);
      return true;
    },
    unreact(messageId, emoji) {
      void bridge()?.removeReaction?.(slug, messageId, emoji);
      return true;
    },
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
      const change = editName(slug, id);
      const words = unsentText(change);
      keepUnsentText(change, null);
      // What has gone out the host brings again until the engine has it.
      const frame = { type: "message_delete", messageId: id };
      let isDeleted = false;
      try {
        isDeleted = await changes.make(frame, `message_deleted:${id}`, SEND_CONFIRM_TIMEOUT_MS);
      } finally {
        if (!isDeleted && words !== null) keepUnsentText(change, words);
      }
      return isDeleted;
    },
    async editMessage(id, text) {
      const content = text.trim();
      if (!content) return false;
      const refusal = tooLongWords(content);
      if (refusal) throw new Error(refusal);
      return changes.make({ type: "message_edit", content, messageId: id }, `message_edited:${id}`);
    },
    setMessages(update) {
      connection.noteHistory();
      setState(({ messages }) => ({ messages: typeof update === "function" ? update(messages) : update }));
    },
    noteDeleted(ids) {
      if (!ids.length) return;
      for (const id of ids) giveBackWords(slug, id);
      setState((state) => withoutMessages(state, ids));
    },
    forgetLiveState() {
      const { streamingAgents, activeToolCalls, reactionsByMessage, editsByMessage, pinsByMessage } =
        INITIAL_CHANNEL_STATE;
      setState({ streamingAgents, activeToolCalls, reactionsByMessage, editsByMessage, pinsByMessage });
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
      const { onChannelEvent, onConnectionChange } = bridge() ?? {};
      if (!slug || !onChannelEvent) return () => undefined;
      let stopped = false;
      followChannels();
      void connection.check(() => stopped).catch(() => undefined);

      const onEvent = (event: ChannelEvent) => {
        if (event.slug && event.slug !== slug) return;
        if (event.replayed || event.type === "receiving") for (const late of [sends, changes]) late.waitOn();
        const { drop, resync } = tracker.observe(event);
        if (drop) return;
        if (tracker.capable && !getState().cursorReplay) setState({ cursorReplay: true });
        if (resync) connection.requestResync();
        const frame = parseChannelFrame(event);
        if (!frame) return;
        setState((state) => applyFrame(state, frame));
        react(frame, onAnswered);
        callBack(callbacks, frame, user.id);
      };
      const unsubscribe = [
        onChannelEvent(onEvent),
        onConnectionChange?.((change) => change.slug === slug && connection.changed(change)),
      ];
      // Frames may have come since the screen was made.
      setState(heardSoFar(slug));
      sends.restore(user);
      for (const { request, askedAt } of openPermissionRequests(slug))
        prompts.ask(request, performance.now() - askedAt);
      return () => {
        stopped = true;
        for (const end of unsubscribe) end?.();
        connection.stop();
      };
    },
    close() {
      sends.clear();
      for (const left of changes.clear()) if (left.type === "message_edit") followLeftEdit(slug, left);
      prompts.clear();
      signs.clear();
    },
  };
}
