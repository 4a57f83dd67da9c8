import { Busy, mergeClassNames } from "@core";
import { type ReactNode, useContext, useEffect, useState } from "react";
import { stopTurn } from "../chat/stop-turn";
import { CUT_OFF, isReplyToCome, type ThreadMessage, useChatThread } from "../chat-thread";
import { RestoredPendingItems } from "../pending";
import { ChatAgentContext } from "./chat-contexts";
import { useLateReply } from "./use-host-reply";
import { useWaitingAgent } from "./use-waiting-agent";

/** What has no answer for longer may never get one. */
const WAITS_MS = 5 * 60_000;
/** So long an answer may be on its way after its agent has ended. */
const ARRIVES_WITHIN_MS = 5000;

interface AwaitedReplyProps {
  /** The user's last message. */
  message: ThreadMessage;
  /**
   * Why there is no whole reply to it. Unless the line to the agent has just broken off, the agent is awaited then only if
   * it is known to be at work. Without one the page was loaded anew.
   */
  failure?: string;
  /** Stands here once nothing is awaited. */
  children: ReactNode;
}

/**
 * The agent goes on when the line breaks, the page is loaded anew or the program ends: what it asks for meanwhile can be
 * decided here, it can be stopped, and its reply takes the place of this.
 */
export function AwaitedReply({ message, failure, children }: AwaitedReplyProps) {
  const { id, createdAt } = message;
  const brokeOff = failure === undefined ? undefined : failure === CUT_OFF;
  const [brokeAt] = useState(() => (brokeOff ? Date.now() : 0));
  const { name, slug } = useContext(ChatAgentContext);
  const thread = useChatThread();
  const [isStopped, setStopped] = useState(false);
  const { isHeld, isWorking, busyAt, hasCards, now, cards } = useWaitingAgent(id, true, true);

  const heardAt = Math.max(brokeAt, busyAt);
  const mayComeStill =
    isWorking === undefined
      ? brokeOff !== false && !hasCards && now - Math.max(heardAt, createdAt) <= WAITS_MS
      : now - heardAt <= ARRIVES_WITHIN_MS;
  const isAwaited = !isStopped && mayComeStill;
  const mayBeThere = failure === undefined || isReplyToCome(failure);
  useLateReply(isAwaited || mayBeThere, brokeOff === false ? id : undefined, isWorking || isHeld);
  // Nobody is kept from writing on by an answer that may never come.
  const keepsWaiting = isAwaited && (isWorking ?? brokeOff);
  useEffect(() => {
    if (!keepsWaiting) return;
    return thread.awaitReply(() => {
      setStopped(true);
      void stopTurn({ slug, name }, id);
    });
  }, [keepsWaiting, thread, slug, id, name]);

  const place = brokeOff !== undefined && "below-reply";
  return (
    <>
      {/* A failure is told beside what else is open here. */}
      {!isAwaited && (!isHeld || brokeOff === false) && children}
      {hasCards && (
        <div className={mergeClassNames("awaited", place)}>
          <RestoredPendingItems {...cards} reopened />
        </div>
      )}
      {/* What it needs leave for says itself that it waits. */}
      {isAwaited && cards.approvals.length === 0 && (
        <p className={mergeClassNames("host-progress", place)} role="status">
          <Busy />
          Waiting for {name}’s answer…
        </p>
      )}
    </>
  );
}
