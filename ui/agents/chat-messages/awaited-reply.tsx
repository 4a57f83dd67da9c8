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
  /** The line to the agent has just broken off. Else the page was loaded anew. */
  brokeOff?: boolean;
  /** Stands here once nothing is awaited. */
  children: ReactNode;
}

/**
 * The agent goes on when the line breaks, the page is loaded anew or the program ends: what it asks for meanwhile can be
 * decided here, it can be stopped, and its reply takes the place of this.
 */
export function AwaitedReply({ message, brokeOff = false, children }: AwaitedReplyProps) {
  const { id, createdAt } = message;
  const [heardAt] = useState(() => (brokeOff ? Date.now() : createdAt));
  const { name, slug } = useContext(ChatAgentContext);
  const thread = useChatThread();
  const [isStopped, setStopped] = useState(false);
  const { isHeld, heldAt, isWorking, idleAt, hasCards, now, cards } = useWaitingAgent(id, true, true);
  useLateReply(true, isHeld || isWorking);
  const [openedAt] = useState(now);

  // Where it has just ended, its reply is on the way.
  const hasJustEnded = idleAt === now && (brokeOff || idleAt !== openedAt);
  const mayComeStill = isWorking ?? now - Math.max(heardAt, heldAt) <= WAITS_MS;
  const isAwaited = !hasCards && !isStopped && (mayComeStill || hasJustEnded);
  // Nobody is kept from writing on by an answer that may never come.
  const isBusy = isAwaited && (isWorking ?? brokeOff);
  useEffect(() => {
    if (!isBusy) return;
    return thread.awaitReply(() => {
      setStopped(true);
      void stopTurn({ slug, name }, id);
    });
  }, [isBusy, thread, slug, id, name]);

  if (hasCards)
    return (
      <div className="awaited">
        <RestoredPendingItems {...cards} reopened />
      </div>
    );
  if (!isAwaited) return children;
  return (
    <p className="host-progress" role="status">
      <Busy />
      Waiting for {name}’s answer…
    </p>
  );
}
