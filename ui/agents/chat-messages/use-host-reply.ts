import { onLineBack, pollWhileVisible, useLatest } from "@core";
import { useContext, useEffect } from "react";
import { fetchConversationRows, threadMessages } from "../chat/conversation-history";
import { isBegun, messageText, type ThreadMessage, useChatThread } from "../chat-thread";
import { createReplyPoller } from "../dedicated-host";
import { ChatConversationIdContext, HostTurnContext } from "./chat-contexts";

/**
 * Waits for a reply that is still being made, though this page reads no stream of it: for some minutes, not counting those
 * in which the agent is held up by a decision of its user. Where it is not sure that the message `asked` has arrived, only a
 * reply after that one counts.
 */
export function useLateReply(active: boolean, asked?: string, isHeld = false): void {
  const thread = useChatThread();
  const conversationId = useContext(ChatConversationIdContext);
  const { onReplyArrived } = useContext(HostTurnContext);
  const latest = useLatest(onReplyArrived);
  useEffect(() => {
    if (!active || !conversationId) return;
    return createReplyPoller({
      fetchRows: async () => {
        const rows = await fetchConversationRows(conversationId);
        const stored = threadMessages(rows ?? []);
        const last = stored.at(-1);
        // An answer is kept until the one that takes its place is whole.
        const isOld = last !== undefined && (thread.isReplaced(last.id) || thread.isAside(stored));
        const isHeard = asked === undefined || stored.some(({ id }) => id === asked);
        return rows && (isOld || !isHeard || thread.isRunning) ? [] : rows;
      },
      onArrived: (rows) => latest.current(rows),
      maxMs: isHeld ? Number.POSITIVE_INFINITY : undefined,
    });
  }, [active, thread, conversationId, asked, isHeld]);
}

const LOOKS_EVERY_MS = 30_000;

/**
 * Whoever comes back to the window, has a connection again, or has never left, finds what they have written on another
 * machine, and its answers; and all of a conversation that was opened without a connection.
 */
export function useWordsFromElsewhere(): void {
  const thread = useChatThread();
  const conversationId = useContext(ChatConversationIdContext);
  const { onReplyArrived } = useContext(HostTurnContext);
  const latest = useLatest(onReplyArrived);
  useEffect(() => {
    if (!conversationId) return;
    const leave = new AbortController();
    const look = async () => {
      const before = thread.state.getState();
      if (thread.isBusy) return;
      const rows = await fetchConversationRows(conversationId);
      if (!rows || leave.signal.aborted || thread.state.getState() !== before) return;
      // What never arrived goes along. What was refused stands only here, and stays.
      const unheard = thread.unheard().flat();
      const isAlike = before.messages.every((message) => isBegun(message) || unheard.includes(message));
      if (isAlike && thread.lacksSomeOf(threadMessages(rows))) latest.current(rows);
    };
    const lookForNews = async () => {
      const [newest] = thread.isBusy ? [] : ((await fetchConversationRows(conversationId, 1)) ?? []);
      if (newest && !leave.signal.aborted && thread.lacksSomeOf(threadMessages([newest]))) await look();
    };
    window.addEventListener("focus", () => void look(), { signal: leave.signal });
    leave.signal.addEventListener(
      "abort",
      pollWhileVisible(() => void lookForNews(), LOOKS_EVERY_MS, document),
    );
    leave.signal.addEventListener(
      "abort",
      onLineBack(() => void look()),
    );
    return () => leave.abort();
  }, [thread, conversationId]);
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
