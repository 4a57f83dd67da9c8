import { Button, Icon } from "@core";
import { CircleAlert, RotateCw } from "lucide-react";
import { type ReactNode, useContext, useMemo } from "react";
import { CUT_OFF, DELIVERED, type ThreadMessage, useChatThread } from "../chat-thread";
import { DedicatedHostNotice, parseDedicatedHostFailure } from "../dedicated-host";
import { RestoredPendingItems } from "../pending";
import { sendFailureText } from "../tool-calls";
import { AwaitedReply } from "./awaited-reply";
import { ChatAgentContext } from "./chat-contexts";
import { useLateReply, useRestoreDraftOnce } from "./use-host-reply";
import { useWaitingAgent } from "./use-waiting-agent";

export interface TurnFooterProps {
  message: ThreadMessage;
  isLast: boolean;
}

/**
 * Below a reply that has failed: why, and another try. What the agent still waits for stands below the last one, also when
 * the conversation was closed or went on meanwhile.
 */
export function TurnFooter({ message, isLast }: TurnFooterProps) {
  const { status, id, key } = message;
  const thread = useChatThread();
  const { id: agentId } = useContext(ChatAgentContext);
  const error = status.type === "failed" ? status.error : null;
  const host = useMemo(() => parseDedicatedHostFailure(error), [error]);
  useRestoreDraftOnce(host?.restoreDraft === true, message);
  const asked = error !== null && !host && isLast && thread.state.getState().messages.at(-2);
  const { hasCards, cards } = useWaitingAgent(id, status.type !== "running" && isLast && !asked, false);
  useLateReply((host?.pollForReply === true || error?.includes(DELIVERED) === true) && isLast);
  const retry = !hasCards && <TurnRetryButton onRetry={() => thread.regenerate(key)} />;
  const failure = error !== null && !host && (
    <TurnFailureAlert detail={sendFailureText(error)}>{retry}</TurnFailureAlert>
  );
  if (asked)
    return (
      <AwaitedReply message={asked} brokeOff={error === CUT_OFF}>
        {failure}
      </AwaitedReply>
    );
  return (
    <>
      {host && <DedicatedHostNotice view={host} agentId={agentId} retry={retry} />}
      {failure}
      {isLast && <RestoredPendingItems {...cards} reopened={error === null} />}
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
