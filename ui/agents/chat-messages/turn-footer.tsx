/*
 * Decides what stands below a reply, from its status and its place in the thread. A failure is
 * first read as one of the dedicated host, which has its own notice; any other gets a plain alert.
 * If the question behind a failed last reply is found, `AwaitedReply` takes over, with the alert
 * inside it. Otherwise the last reply is followed by the cards for what the agent waits for.
 */
import { Button, Icon } from "@core";
import { CircleAlert, RotateCw } from "lucide-react";
import { type ReactNode, useContext, useMemo } from "react";
import { type ThreadMessage, UNREACHED, useChatThread } from "../chat-thread";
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
  // Parsed once per error, so that the renders in between work with the same result.
  const host = useMemo(() => parseDedicatedHostFailure(error), [error]);
  useRestoreDraftOnce(host?.restoreDraft === true, message);
  // Stays undefined for a host failure, which therefore never takes the `AwaitedReply` path below.
  const asked = error !== null && !host ? thread.questionTo(key) : undefined;
  // Pending items are looked up only below a last reply that has ended and has no question to
  // await. The final false means one look per message id instead of a repeated one.
  const { hasCards, cards } = useWaitingAgent(id, status.type !== "running" && isLast && !asked, false);
  // The last one is awaited below.
  useLateReply(isLast ? host?.pollForReply === true : error === UNREACHED, asked?.id);
  // Cards that wait for an answer take the place of the retry button.
  const retry = !hasCards && <TurnRetryButton onRetry={() => thread.regenerate(key)} />;
  const failure = error !== null && !host && (
    <TurnFailureAlert detail={sendFailureText(error)}>{retry}</TurnFailureAlert>
  );
  // An earlier failed reply, even with its question known, falls through to the plain alert.
  if (error !== null && asked && isLast)
    return (
      <AwaitedReply message={asked} failure={error}>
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
