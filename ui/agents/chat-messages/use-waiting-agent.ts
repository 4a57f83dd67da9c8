import { showToast, useNow } from "@core";
import { useContext, useState } from "react";
import { cleanAskAnswer, readAskUserReply } from "../ask-user";
import { type ChatThread, messageText, useChatThread } from "../chat-thread";
import { usePendingConversationItems } from "../pending";
import { ChatAgentContext, ChatConversationIdContext } from "./chat-contexts";

const LOOKS_EVERY_MS = 10_000;

/** Gives back answers that are not among those that were given. */
function putInBox(thread: ChatThread, written: readonly string[]): void {
  const said = thread.state
    .getState()
    .messages.flatMap((message) => readAskUserReply(messageText(message))?.lines ?? []);
  const left = written.filter((text) => !said.includes(cleanAskAnswer(text.trim())));
  if (left.length === 0) return;
  thread.addToDraft(left.join("\n"));
  showToast("The agent no longer waits for your answer. Your text is in the message box.");
}

/**
 * What the agent waits for though no stream tells it, as `RestoredPendingItems` takes it. While the agent `goesOn` it may ask
 * at any time, so that is looked up again and again; `busyAt` is when it was last known to be at work, 0 for never.
 */
export function useWaitingAgent(messageId: string, active: boolean, goesOn: boolean) {
  const thread = useChatThread();
  const { slug } = useContext(ChatAgentContext);
  const now = useNow(LOOKS_EVERY_MS, goesOn);
  const look = goesOn ? `${messageId} ${now}` : messageId;
  const { isHeld, isWorking, approvals, asks, answerAsk } = usePendingConversationItems(
    active,
    useContext(ChatConversationIdContext),
    look,
    {
      messages: () => thread.state.getState().messages,
      before: () => {
        const { messages } = thread.state.getState();
        return messages.slice(
          0,
          messages.findIndex(({ id }) => id === messageId),
        );
      },
      send: (text) => thread.append(text),
      onOvertaken: (written) => putInBox(thread, written),
    },
  );
  // Whoever has been asked something knows it, too.
  const isBusy = isWorking ?? isHeld;
  const [busyAt, setBusyAt] = useState(0);
  if (goesOn && isBusy && busyAt !== now) setBusyAt(now);
  return {
    isHeld,
    isWorking,
    busyAt,
    hasCards: approvals.length + asks.length > 0,
    now,
    cards: { approvals, asks, agentSlug: slug, onAnswer: answerAsk },
  };
}
