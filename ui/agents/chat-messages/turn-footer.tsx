import { Button, Icon } from "@core";
import { CircleAlert, RotateCw } from "lucide-react";
import { useContext, useMemo } from "react";
import { type ThreadMessage, useChatThread } from "../chat-thread";
import { DedicatedHostNotice, parseDedicatedHostFailure } from "../dedicated-host";
import { RestoredPendingItems, usePendingConversationItems } from "../pending";
import { sendFailureText } from "../tool-calls";
import { ChatAgentContext, ChatConversationIdContext } from "./chat-contexts";
import { useHostReplyPolling, useRestoreDraftOnce } from "./use-host-reply";

export interface TurnFooterProps {
  message: ThreadMessage;
  isLast: boolean;
}

/** Below a reply that has failed: why, another try, and what the agent still waits for. */
export function TurnFooter({ message, isLast }: TurnFooterProps) {
  const { status, id, key } = message;
  const thread = useChatThread();
  const { id: agentId, slug } = useContext(ChatAgentContext);
  const conversationId = useContext(ChatConversationIdContext);
  const error = status.type === "failed" ? status.error : null;
  const host = useMemo(() => parseDedicatedHostFailure(error), [error]);
  useRestoreDraftOnce(host?.restoreDraft === true, message);
  useHostReplyPolling(host?.pollForReply === true && isLast);
  const pending = usePendingConversationItems(error !== null && isLast, conversationId, id, {
    messages: () => thread.state.getState().messages,
    send: (text) => thread.append(text),
  });
  if (error === null) return null;

  const isRestored = pending.approvals.length + pending.asks.length > 0;
  const retry = !isRestored && (
    <Button small icon={RotateCw} data-testid="turn-retry" onClick={() => thread.regenerate(key)}>
      Retry
    </Button>
  );
  return (
    <>
      {host ? (
        <DedicatedHostNotice view={host} agentId={agentId} retry={retry} />
      ) : (
        <div className="turn-failure" role="alert">
          <Icon icon={CircleAlert} className="tone-danger" />
          <div>
            <b className="strong">The agent couldn’t respond.</b>
            <p>{sendFailureText(error)}</p>
          </div>
          {retry}
        </div>
      )}
      <RestoredPendingItems
        approvals={pending.approvals}
        asks={pending.asks}
        agentSlug={slug}
        onAnswer={pending.answerAsk}
      />
    </>
  );
}
