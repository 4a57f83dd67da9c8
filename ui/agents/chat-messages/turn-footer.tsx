import { Button, Icon } from "@core";
import { CircleAlert, RotateCw } from "lucide-react";
import { type ReactNode, useContext, useMemo } from "react";
import { CUT_OFF, type ThreadMessage, useChatThread } from "../chat-thread";
import { DedicatedHostNotice, parseDedicatedHostFailure } from "../dedicated-host";
import { RestoredPendingItems, usePendingConversationItems } from "../pending";
import { sendFailureText } from "../tool-calls";
import { ChatAgentContext, ChatConversationIdContext } from "./chat-contexts";
import { useLateReply, useRestoreDraftOnce } from "./use-host-reply";

export interface TurnFooterProps {
  message: ThreadMessage;
  isLast: boolean;
}

/**
 * Below a reply that has failed: why, and another try. What the agent still waits for stands there too, also when the
 * conversation was closed meanwhile.
 */
export function TurnFooter({ message, isLast }: TurnFooterProps) {
  const { status, id, key, stored } = message;
  const thread = useChatThread();
  const { id: agentId, slug } = useContext(ChatAgentContext);
  const conversationId = useContext(ChatConversationIdContext);
  const error = status.type === "failed" ? status.error : null;
  const host = useMemo(() => parseDedicatedHostFailure(error), [error]);
  useRestoreDraftOnce(host?.restoreDraft === true, message);
  useLateReply((host?.pollForReply === true || error === CUT_OFF) && isLast);
  const pending = usePendingConversationItems((error !== null || stored === true) && isLast, conversationId, id, {
    messages: () => thread.state.getState().messages,
    send: (text) => thread.append(text),
  });
  const { approvals, asks, answerAsk } = pending;
  const isRestored = approvals.length + asks.length > 0;
  const retry = !isRestored && <TurnRetryButton onRetry={() => thread.regenerate(key)} />;
  return (
    <>
      {host && <DedicatedHostNotice view={host} agentId={agentId} retry={retry} />}
      {error !== null && !host && <TurnFailureAlert detail={sendFailureText(error)}>{retry}</TurnFailureAlert>}
      <RestoredPendingItems
        approvals={approvals}
        asks={asks}
        agentSlug={slug}
        onAnswer={answerAsk}
        reopened={error === null}
      />
    </>
  );
}

const TurnRetryButton = ({ onRetry }: { onRetry: () => void }) => (
  <Button small icon={RotateCw} data-testid="turn-retry" onClick={onRetry}>
    Retry
  </Button>
);

const TurnFailureAlert = ({ detail, children }: { detail: string; children: ReactNode }) => (
  <div className="turn-failure" role="alert">
    <Icon icon={CircleAlert} className="tone-danger" />
    <div>
      <b className="strong">The agent couldn’t respond.</b>
      <p>{detail}</p>
    </div>
    {children}
  </div>
);
