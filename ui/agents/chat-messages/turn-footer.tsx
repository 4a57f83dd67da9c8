import { Button, Icon } from "@core";
import { CircleAlert, RotateCw } from "lucide-react";
import { useContext } from "react";
import { type ThreadMessage, useChatThread } from "../chat-thread";
import { RestoredPendingItems, usePendingConversationItems } from "../pending";
import { sendFailureText } from "../tool-calls";
import { ChatAgentContext, ChatConversationIdContext } from "./chat-contexts";

export interface TurnFooterProps {
  message: ThreadMessage;
  isLast: boolean;
}

/** Below a reply that has failed: why, another try, and what the agent still waits for. */
export function TurnFooter({ message, isLast }: TurnFooterProps) {
  const { status, id, key } = message;
  const thread = useChatThread();
  const { slug } = useContext(ChatAgentContext);
  const conversationId = useContext(ChatConversationIdContext);
  const failed = status.type === "failed";
  const pending = usePendingConversationItems(failed && isLast, conversationId, id, {
    messages: () => thread.state.getState().messages,
    send: (text) => thread.append(text),
  });
  if (!failed) return null;
  const isRestored = pending.approvals.length + pending.asks.length > 0;
  return (
    <>
      <div className="turn-failure" role="alert">
        <Icon icon={CircleAlert} className="tone-danger" />
        <div>
          <b className="strong">The agent couldn’t respond.</b> {sendFailureText(status.error)}
        </div>
        {!isRestored && (
          <Button small icon={RotateCw} data-testid="turn-retry" onClick={() => thread.regenerate(key)}>
            Retry
          </Button>
        )}
      </div>
      <RestoredPendingItems
        approvals={pending.approvals}
        asks={pending.asks}
        agentSlug={slug}
        onAnswer={pending.answerAsk}
      />
    </>
  );
}
