import { Busy, Button, showToast, thenWriteOn } from "@core";
import { type ReactNode, useContext, useState } from "react";
import { stopTurn } from "../chat/stop-turn";
import type { ThreadMessage } from "../chat-thread";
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
 * The agent goes on when the line breaks, the page is loaded anew or the program ends: what it asks for meanwhile can be decided here, it can
 * be stopped, and its reply takes the place of this.
 */
export function AwaitedReply({ message, brokeOff = false, children }: AwaitedReplyProps) {
  const { id, createdAt } = message;
  const [heardAt] = useState(() => (brokeOff ? Date.now() : createdAt));
  const { name, slug } = useContext(ChatAgentContext);
  const [isStopped, setStopped] = useState(false);
  const { isHeld, heldAt, hasCards, now, cards } = useWaitingAgent(id, true, true);
  useLateReply(true, isHeld);

  if (hasCards)
    return (
      <div className="awaited">
        <RestoredPendingItems {...cards} reopened />
      </div>
    );
  if (isStopped || now - Math.max(heardAt, heldAt) > WAITS_MS) return children;
  const stop = () => {
    setStopped(true);
    void stopTurn(slug, id).then((isHeard) => {
      if (isHeard) return;
      setStopped(false);
      showToast(`${name} could not be stopped. Try again.`, { tone: "danger" });
    });
  };
  return (
    <WaitingLine name={name}>
      <Button small title="Stop this run" onClick={thenWriteOn(stop)}>
        Stop
      </Button>
    </WaitingLine>
  );
}

const WaitingLine = ({ name, children }: { name: string; children?: ReactNode }) => (
  <p className="host-progress" role="status">
    <Busy />
    Waiting for {name}’s answer…
    {children}
  </p>
);
