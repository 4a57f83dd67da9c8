import { dropKeptTexts, takeAnswer, useLatest } from "@core";
import { useCallback, useEffect, useState } from "react";
import { type AskUserAnswer, answerTo, askUserReplyText, writtenAnswers } from "../ask-user";
import { answerConversationAsk } from "./answer-ask";
import { readPendingForConversation } from "./fetch-pending";
import type { PendingApproval, PendingConversationAsk } from "./pending-interactions";
import { askPayloadOf, conversationApprovals, conversationAsks } from "./select-pending";

/** The conversation as its chat holds it. */
export interface ConversationThread {
  messages(): unknown;
  /** What was said before the message that is asked about. */
  before(): unknown;
  /** Sends a text as the user's next message, once the agent has ended the turn before. */
  send(text: string): void;
  /** Takes what was written for questions that nobody waits for any more. */
  onOvertaken(written: readonly string[]): void;
}

export interface PendingConversationItems {
  /** The agent stands still until the user decides something that it has asked since the message, be it shown in the thread. */
  isHeld: boolean;
  /** Whether the agent is at work there; undefined until the engine has said it, and where it never does. */
  isWorking: boolean | undefined;
  approvals: readonly PendingApproval[];
  asks: readonly PendingConversationAsk[];
  answerAsk(ask: PendingConversationAsk, answer: AskUserAnswer): void;
}

const answered = new Set<string>();

/** What a conversation still waits for after its stream broke, as far as the thread does not show it. */
export function usePendingConversationItems(
  active: boolean,
  conversationId: string | null,
  messageId: string,
  thread: ConversationThread,
): PendingConversationItems {
  const [approvals, setApprovals] = useState<readonly PendingApproval[]>([]);
  const [asks, setAsks] = useState<readonly PendingConversationAsk[]>([]);
  const [isHeld, setHeld] = useState(false);
  const [isWorking, setWorking] = useState<boolean>();
  const latest = useLatest(thread);

  useEffect(() => {
    if (!active || !conversationId) return;
    return takeAnswer(readPendingForConversation(conversationId, messageId), (pending) => {
      if (!pending) return;
      setWorking(pending.isWorking);
      const text = JSON.stringify(latest.current.messages()) ?? "";
      const isEarlier = (id: string) => JSON.stringify(latest.current.before()).includes(id);
      const approvalsSince = conversationApprovals(pending.approvals, conversationId, isEarlier);
      const asksSince = conversationAsks(pending.conversationAsks, conversationId, isEarlier);
      setHeld(approvalsSince.length + asksSince.length > 0);
      const isShown = (id: string) => text.includes(id);
      setApprovals(conversationApprovals(pending.approvals, conversationId, isShown));
      const isOpen = (id: string) =>
        pending.hasMore || isShown(id) || pending.conversationAsks.some(({ requestId }) => requestId === id);
      const answers = answerTo("", conversationId);
      const isOver = (purpose: string) => purpose.startsWith(answers) && !isOpen(purpose.slice(answers.length));
      latest.current.onOvertaken(dropKeptTexts(isOver).flatMap(writtenAnswers));
      setAsks(conversationAsks(pending.conversationAsks, conversationId, (id) => answered.has(id) || isShown(id)));
    });
  }, [active, conversationId, messageId]);

  const answerAsk = useCallback((ask: PendingConversationAsk, answer: AskUserAnswer) => {
    const { title, type } = askPayloadOf(ask);
    answered.add(ask.requestId);
    // The message below carries the answer too, so a failure here loses nothing.
    void answerConversationAsk(ask.requestId, answer, type);
    latest.current.send(askUserReplyText(title, ask.requestId, answer));
  }, []);

  return { isHeld, isWorking, approvals, asks, answerAsk };
}
