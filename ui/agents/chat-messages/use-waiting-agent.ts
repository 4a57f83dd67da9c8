import { useNow } from "@core";
import { useContext, useState } from "react";
import { useChatThread } from "../chat-thread";
import { usePendingConversationItems } from "../pending";
import { ChatAgentContext, ChatConversationIdContext } from "./chat-contexts";

const LOOKS_EVERY_MS = 10_000;

/**
 * What the agent waits for though no stream tells it, as `RestoredPendingItems` takes it. While the agent `goesOn` it may ask
 * at any time, so that is looked up again and again; `heldAt` is when it last stood still, 0 for never, and `idleAt` since when
 * it has been known to do nothing.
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
      send: (text) => thread.append(text),
    },
  );
  // Whoever has been asked knows that the agent is at work.
  const [heldAt, setHeldAt] = useState(0);
  if (goesOn && isHeld && heldAt !== now) setHeldAt(now);
  const [hasWorked, setHasWorked] = useState(false);
  if (isWorking && !hasWorked) setHasWorked(true);
  const [idleAt, setIdleAt] = useState<number | null>(null);
  if ((isWorking === false) !== (idleAt !== null)) setIdleAt(isWorking === false ? now : null);
  return {
    isHeld,
    isWorking,
    hasWorked,
    idleAt,
    heldAt,
    hasCards: approvals.length + asks.length > 0,
    now,
    cards: { approvals, asks, agentSlug: slug, onAnswer: answerAsk },
  };
}
