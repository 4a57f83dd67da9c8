import { Button, Icon } from "@core";
import { CircleAlert, RotateCw } from "lucide-react";
import { type ReactNode, useContext, useMemo } from "react";
import { CUT_OFF, type ThreadMessage, useChatThread } from "../chat-thread";
import { DedicatedHostNotice, parseDedicatedHostFailure } from "../dedicated-host";
import { RestoredPendingItems } from "../pending";
import { sendFailureText } from "../tool-calls";
import { WAITS_MS, WaitingLine } from "./awaited-reply";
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
  const { id: agentId, name } = useContext(ChatAgentContext);
  const error = status.type === "failed" ? status.error : null;
  const host = useMemo(() => parseDedicatedHostFailure(error), [error]);
  useRestoreDraftOnce(host?.restoreDraft === true, message);
  const isCutOff = error === CUT_OFF && isLast;
  const waiting = useWaitingAgent(id, status.type !== "running" && isLast, isCutOff);
  const { isHeld, heldAt, hasCards, now, cards } = waiting;
  useLateReply((host?.pollForReply === true && isLast) || isCutOff, isCutOff && isHeld);
  // It must not begin once more.
  const isAtWork = isCutOff && !hasCards && (isHeld || now - heldAt < WAITS_MS);
  const retry = !hasCards && <TurnRetryButton onRetry={() => thread.regenerate(key)} />;
  return (
    <>
      {host && <DedicatedHostNotice view={host} agentId={agentId} retry={retry} />}
      {error !== null && !host && !isAtWork && (
        <TurnFailureAlert detail={sendFailureText(error)}>{retry}</TurnFailureAlert>
      )}
      {isAtWork && !isHeld && <WaitingLine name={name} />}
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
