import { randomUUID } from "node:crypto";
import type { ChannelCommand } from "../../../shared/bridge";
import type { UnknownRecord } from "../../../shared/is-record";
import { messageOf } from "../../../shared/message-of";
import { log } from "../../egress/log";
import { forgetChange, keepChange, unheardChanges } from "../../store/local-store";
import { isClientRequestId } from "../stream-cursor";
import { sessionIdOf } from "./session-frames";

const ALWAYS_KEPT = ["react", "unreact", "agent_stop", "claude_permission_response"];

const STEERING = ["session_pause", "session_resume", "session_cancel"];

/** Without a connection its author is told that it was not sent, so it may not follow later. */
const ONLY_ONCE_SENT = ["message_delete", "block_submit", ...STEERING];

/**
 * Whoever gave a reaction, deleted a message, or answered or stopped an agent has gone on, so each new socket of the channel
 * brings those again that the engine has not acknowledged, also after another start. Gives the command as it is to be sent;
 * null for one that isn't kept.
 */
export function keyedChange(slug: string, command: ChannelCommand, isConnected: boolean): ChannelCommand | null {
  const isKept = ALWAYS_KEPT.includes(command.type) || (isConnected && ONLY_ONCE_SENT.includes(command.type));
  if (!isKept) return null;
  const clientRequestId = isClientRequestId(command.clientRequestId) ? command.clientRequestId : randomUUID();
  const keyed = { ...command, clientRequestId };
  try {
    keepChange(clientRequestId, slug, keyed);
  } catch (error) {
    log.warn(`[ws-manager] #${slug} ${command.type} could not be kept:`, messageOf(error));
  }
  return keyed;
}

/** A stop is meant for the turn that its user saw: what was missed tells first whether that still goes on. */
export const isStop = ({ type }: ChannelCommand): boolean => type === "agent_stop";

/** Forgets what a frame shows to be done, or what could by now stop an agent's next turn. */
export function settleChanges(slug: string, frame: UnknownRecord, isResumed: boolean): void {
  const isSettled = settledBy(frame, isResumed);
  if (!isSettled) return;
  for (const change of unheardChanges(slug)) if (isSettled(change)) forgetChange(String(change.clientRequestId));
}

function settledBy(frame: UnknownRecord, isResumed: boolean): ((change: ChannelCommand) => boolean) | null {
  switch (frame.type) {
    case "connected":
      return isResumed ? null : isStop;
    case "cursor_expired":
      return isStop;
    case "agent_complete":
      return (change) =>
        isStop(change) &&
        change.agentSlug === frame.agentSlug &&
        (change.parentId ?? null) === (frame.parentId ?? null);
    // With these the engine answers whoever steers a session.
    case "session_updated":
    case "session_complete":
    case "session_deleted":
      if (frame.replayed === true) return null;
      return ({ type, sessionId }) => STEERING.includes(type) && sessionId === sessionIdOf(frame);
    default:
      return null;
  }
}
