import { randomUUID } from "node:crypto";
import type { ChannelCommand } from "../../../shared/bridge";
import { messageOf } from "../../../shared/message-of";
import { log } from "../../egress/log";
import { keepReaction } from "../../store/local-store";

/**
 * Whoever gave a reaction has gone on, so each new socket of the channel brings those again that the engine has not
 * acknowledged, also after another start. Gives the command as it is to be sent; null when it is no reaction.
 */
export function keyedReaction(slug: string, command: ChannelCommand): ChannelCommand | null {
  if (command.type !== "react" && command.type !== "unreact") return null;
  const clientRequestId = randomUUID();
  const keyed = { ...command, clientRequestId };
  try {
    keepReaction(clientRequestId, slug, keyed);
  } catch (error) {
    log.warn(`[ws-manager] #${slug} reaction could not be kept:`, messageOf(error));
  }
  return keyed;
}
