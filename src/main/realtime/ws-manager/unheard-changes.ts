import { randomUUID } from "node:crypto";
import type { ChannelCommand } from "../../../shared/bridge";
import { messageOf } from "../../../shared/message-of";
import { log } from "../../egress/log";
import { keepChange } from "../../store/local-store";
import { isClientRequestId } from "../stream-cursor";

/** Without a connection its author is told that it was not sent, so it may not follow later. */
const ONLY_ONCE_SENT = ["message_delete", "block_submit"];

/**
 * Whoever gave a reaction, deleted a message or sent an agent's form has gone on, so each new socket of the channel brings
 * those again that the engine has not acknowledged, also after another start. Gives the command as it is to be sent; null
 * for one that isn't kept.
 */
export function keyedChange(slug: string, command: ChannelCommand, isConnected: boolean): ChannelCommand | null {
  const isReaction = command.type === "react" || command.type === "unreact";
  if (!isReaction && !(isConnected && ONLY_ONCE_SENT.includes(command.type))) return null;
  const clientRequestId = isClientRequestId(command.clientRequestId) ? command.clientRequestId : randomUUID();
  const keyed = { ...command, clientRequestId };
  try {
    keepChange(clientRequestId, slug, keyed);
  } catch (error) {
    log.warn(`[ws-manager] #${slug} ${command.type} could not be kept:`, messageOf(error));
  }
  return keyed;
}
