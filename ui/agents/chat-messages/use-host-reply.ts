import { useLatest } from "@core";
import { useContext, useEffect } from "react";
import { fetchConversationRows } from "../chat/conversation-history";
import { messageText, type ThreadMessage, useChatThread } from "../chat-thread";
import { createReplyPoller } from "../dedicated-host";
import { ChatConversationIdContext, HostTurnContext } from "./chat-contexts";

/**
 * Waits for a reply that is still being made, though this page reads no stream of it: for some minutes, not counting those
 * in which the agent is held up by a decision of its user.
 */
export function useLateReply(active: boolean, isHeld = false): void {
  const conversationId = useContext(ChatConversationIdContext);
  const { onReplyArrived } = useContext(HostTurnContext);
  const latest = useLatest(onReplyArrived);
  useEffect(() => {
    if (!active || !conversationId) return;
    return createReplyPoller({
      fetchRows: () => fetchConversationRows(conversationId),
      onArrived: (rows) => latest.current(conversationId, rows),
      maxMs: isHeld ? Number.POSITIVE_INFINITY : undefined,
    });
  }, [active, conversationId, isHeld]);
}

/** By message id, for as long as the page lives. */
const restored = new Set<string>();

/** Gives the user back what they wrote when it has to be shortened. */
export function useRestoreDraftOnce(active: boolean, { key, id }: ThreadMessage): void {
  const thread = useChatThread();
  useEffect(() => {
    if (!active || restored.has(id)) return;
    const { messages } = thread.state.getState();
    const at = messages.findIndex((message) => message.key === key);
    const asked = messages.slice(0, at === -1 ? undefined : at).findLast(({ role }) => role === "user");
    if (!asked) return;
    restored.add(id);
    const text = messageText(asked).trim();
    if (text && !thread.draft.getState().text.trim()) thread.setDraft(text);
  }, [active, key, id, thread]);
}
