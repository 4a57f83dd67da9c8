import { Busy, Icon } from "@core";
import { Clock, CloudOff } from "lucide-react";
import type { ChannelConnectionState } from "../realtime";

export interface ConnectionStateProps {
  connected: boolean;
  connectionState?: ChannelConnectionState;
  connectionCount: number;
  /** Messages on their way. */
  pendingCount: number;
}

/** Whether the channel is connected, with whom, and what still waits to be sent. */
export function ConnectionState({ connected, connectionState, pendingCount, ...props }: ConnectionStateProps) {
  // Until the engine has said who is there, it is the user.
  const connectionCount = Math.max(1, props.connectionCount);
  const state = connectionState || (connected ? "connected" : "connecting");
  const looks = {
    connected: { title: `${connectionCount} connected`, text: `${connectionCount} online`, tone: "" },
    connecting: { title: "Connecting to channel...", text: "Connecting...", tone: "" },
    reconnecting: { title: "Connection lost — reconnecting...", text: "Reconnecting...", tone: "tone-attention" },
    offline: { title: "Offline — messages will be sent when reconnected", text: "Offline", tone: "tone-danger" },
  };
  const { title, text, tone } = looks[state];
  // Who comes and goes is not worth a word from a screen reader; a lost connection is.
  const isLost = state === "reconnecting" || state === "offline";
  return (
    <span className={`link-state ${tone}`} title={title} role="status" aria-live={isLost ? "polite" : "off"}>
      {state === "connected" && <span className="dot" />}
      {(state === "connecting" || state === "reconnecting") && <Busy />}
      {state === "offline" && <Icon icon={CloudOff} size="sm" />}
      {text}
      {pendingCount > 0 && (
        <span className="state" title={`${pendingCount} sending`}>
          <Icon icon={Clock} size="sm" />
          {pendingCount}
        </span>
      )}
    </span>
  );
}
