import { Busy, Button, thenWriteOn, useNow } from "@core";
import { type ReactNode, useContext, useEffect, useState } from "react";
import { stopTurn } from "../chat/stop-turn";
import { type ThreadMessage, useChatThread } from "../chat-thread";
import { announceComingApprovals, RestoredPendingItems, usePendingConversationItems } from "../pending";
import { ChatAgentContext, ChatConversationIdContext } from "./chat-contexts";
import { useLateReply } from "./use-host-reply";

const LOOKS_EVERY_MS = 10_000;
/** What has no answer for longer may never get one. */
const WAITS_MS = 5 * 60_000;

interface AwaitedReplyProps {
  /** The user's last message, as it was when the page was loaded. */
  message: ThreadMessage;
  /** Stands here once nothing is awaited. */
  children: ReactNode;
}

/**
 * The agent goes on when the page is loaded anew or the program ends: what it asks for meanwhile can be decided here, it can
 * be stopped, and its reply takes the place of this.
 */
export function AwaitedReply({ message, children }: AwaitedReplyProps) {
  const { id, createdAt } = message;
  const thread = useChatThread();
  const { name, slug } = useContext(ChatAgentContext);
  const conversationId = useContext(ChatConversationIdContext);
  const [isStopped, setStopped] = useState(false);
  const now = useNow(LOOKS_EVERY_MS);
  useEffect(() => {
    if (conversationId) announceComingApprovals(conversationId);
  }, [conversationId]);
  // Each look is a read of its own: the agent may have asked only now.
  const { isHeld, approvals, asks, answerAsk } = usePendingConversationItems(true, conversationId, `${id} ${now}`, {
    messages: () => thread.state.getState().messages,
    send: (text) => thread.append(text),
  });
  useLateReply(true, isHeld);

  if (approvals.length + asks.length > 0)
    return (
      <div className="awaited">
        <RestoredPendingItems approvals={approvals} asks={asks} agentSlug={slug} onAnswer={answerAsk} reopened />
      </div>
    );
  if (isStopped || now - createdAt > WAITS_MS) return children;
  const stop = () => {
    stopTurn(slug, id);
    setStopped(true);
  };
  return (
    <WaitingLine name={name}>
      <Button small title="Stop this run" onClick={thenWriteOn(stop)}>
        Stop
      </Button>
    </WaitingLine>
  );
}

export const WaitingLine = ({ name, children }: { name: string; children?: ReactNode }) => (
  <p className="host-progress" role="status">
    <Busy />
    Waiting for {name}’s answer…
    {children}
  </p>
);
