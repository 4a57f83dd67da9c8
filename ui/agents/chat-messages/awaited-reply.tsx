import { Busy } from "@core";
import { type ReactNode, useContext, useEffect, useState } from "react";
import { stopTurn } from "../chat/stop-turn";
import { type ThreadMessage, useChatThread } from "../chat-thread";
import { RestoredPendingItems } from "../pending";
import { ChatAgentContext } from "./chat-contexts";
import { useLateReply } from "./use-host-reply";
import { useWaitingAgent } from "./use-waiting-agent";

/** What has no answer for longer may never get one. */
const WAITS_MS = 5 * 60_000;

interface AwaitedReplyProps {
  /** The user's last message. */
  message: ThreadMessage;
  /**
   * True when the line to the agent has just broken off, false when the message failed otherwise: the agent is awaited then
   * only if it is known to be at work. Else the page was loaded anew.
   */
  brokeOff?: boolean;
  /** Stands here once nothing is awaited. */
  children: ReactNode;
}

/**
 * The agent goes on when the line breaks, the page is loaded anew or the program ends: what it asks for meanwhile can be
 * decided here, it can be stopped, and its reply takes the place of this.
 */
export function AwaitedReply({ message, brokeOff, children }: AwaitedReplyProps) {
  const { id, createdAt } = message;
  const [heardAt] = useState(() => (brokeOff ? Date.now() : createdAt));
  const { name, slug } = useContext(ChatAgentContext);
  const thread = useChatThread();
  const [isStopped, setStopped] = useState(false);
  const waiting = useWaitingAgent(id, true, true);
  const { isHeld, heldAt, isWorking, hasWorked, idleAt, hasCards, now, cards } = waiting;

  // Where it has just ended, its reply is on the way.
  const hasJustEnded = idleAt === now && (brokeOff || hasWorked);
  const mayComeStill = isWorking ?? (brokeOff !== false && !hasCards && now - Math.max(heardAt, heldAt) <= WAITS_MS);
  const isAwaited = !isStopped && (mayComeStill || hasJustEnded);
  useLateReply(isAwaited || brokeOff !== false, isHeld || isWorking);
  // Nobody is kept from writing on by an answer that may never come.
  const isBusy = isAwaited && (isWorking ?? brokeOff);
  useEffect(() => {
    if (!isBusy) return;
    return thread.awaitReply(() => {
      setStopped(true);
      void stopTurn({ slug, name }, id);
    });
  }, [isBusy, thread, slug, id, name]);

  if (!isAwaited && !hasCards) return children;
  return (
    <>
      {hasCards && (
        <div className="awaited">
          <RestoredPendingItems {...cards} reopened />
        </div>
      )}
      {/* What it needs leave for says itself that it waits. */}
      {isAwaited && cards.approvals.length === 0 && (
        <p className="host-progress" role="status">
          <Busy />
          Waiting for {name}’s answer…
        </p>
      )}
    </>
  );
}
