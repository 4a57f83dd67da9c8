import { randomUUID } from "node:crypto";
import type { ChannelCommand } from "../../../shared/bridge";
import type { Clock } from "../../clock";
import { type HostSocket, WS_OPEN, wsSend } from "../../egress/egress";
import { log } from "../../egress/log";
import { getOfflineQueue, queueMessage, removeOfflineMessage } from "../../store/local-store";
import { createOfflineReplay, type OfflineReplay } from "../offline-replay";
import { isClientRequestId } from "../stream-cursor";

export interface SendOutcome {
  /** Written to an open socket. */
  sent: boolean;
  /** Kept for the channel's next socket. */
  queued: boolean;
}

export function sendOrQueue(socket: HostSocket | null | undefined, slug: string, command: ChannelCommand): SendOutcome {
  if (socket?.readyState === WS_OPEN) {
    wsSend(socket, JSON.stringify(command));
    return { sent: true, queued: false };
  }
  // The queue cannot hold that a reply also goes to the channel, so such a reply fails where its author sees it.
  if (command.type !== "message" || command.alsoSendToChannel) return { sent: false, queued: false };
  const id = isClientRequestId(command.clientRequestId) ? command.clientRequestId : randomUUID();
  const parentId = typeof command.parentId === "string" ? command.parentId : null;
  queueMessage(id, slug, String(command.content ?? ""), parentId);
  return { sent: false, queued: true };
}

/** Sends on this socket what was queued for its channel. */
export function replayQueue(socket: HostSocket, slug: string, clock: Clock): OfflineReplay {
  const replay = createOfflineReplay({
    ...clock,
    getQueue: () => getOfflineQueue(slug),
    remove: removeOfflineMessage,
    isValidId: isClientRequestId,
    transmit(frame) {
      if (socket.readyState !== WS_OPEN) throw new Error("the socket is not open");
      wsSend(socket, JSON.stringify(frame));
    },
    onGiveUp: (id, reason) =>
      log.warn(`[ws-manager] #${slug} queued send ${id} not delivered this connection (${reason}); kept for retry`),
  });
  replay.start();
  return replay;
}
