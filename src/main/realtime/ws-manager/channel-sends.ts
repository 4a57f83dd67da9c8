import { randomUUID } from "node:crypto";
import type { ChannelCommand, MessagePicture } from "../../../shared/bridge";
import { tooLongWords } from "../../../shared/message-length";
import { messageOf } from "../../../shared/message-of";
import type { Clock } from "../../clock";
import { WS_OPEN, wsSend } from "../../egress/egress";
import { assertNoSecretFields } from "../../egress/egress-guard";
import { log } from "../../egress/log";
import {
  explainRefusal,
  getOfflineQueue,
  isMeantFor,
  noteSent,
  type OfflineQueueRow,
  queueMessage,
  refuseOfflineMessage,
  removeOfflineMessage,
} from "../../store/local-store";
import { pushToWindows } from "../../windows/push-to-windows";
import { createOfflineReplay, type OfflineReplay } from "../offline-replay";
import { isClientRequestId } from "../stream-cursor";
import type { ChannelPoolEntry } from "./pool-entry";
import type { PoolSession } from "./pool-session";
import { tellStranded } from "./stranded-messages";
import { uploadPictures } from "./upload-pictures";

export interface SendOutcome {
  /** The channel has an open socket, on which it goes out in its turn. */
  sent: boolean;
  /** Kept for the channel's next socket. */
  queued: boolean;
}

/** A message is kept before it is sent, and until the engine has taken it. All else goes out now or never. */
export function sendOrQueue(
  entry: Pick<ChannelPoolEntry, "ws" | "replay" | "channelId"> | undefined,
  slug: string,
  command: ChannelCommand,
  pictures: MessagePicture[] = [],
): SendOutcome {
  const socket = entry?.ws?.readyState === WS_OPEN ? entry.ws : null;
  if (command.type !== "message") {
    if (socket) wsSend(socket, JSON.stringify(command));
    return { sent: socket !== null, queued: false };
  }
  assertNoSecretFields([command, pictures], "channel message");
  if (tooLongWords(String(command.content ?? ""), pictures.length)) return { sent: false, queued: false };
  const row = { ...rowOf(slug, command, pictures), channel_id: entry?.channelId ?? null };
  const replay = socket && entry?.replay;
  try {
    queueMessage(row.id, slug, row.content, row.parent_id, row);
  } catch (error) {
    // It can still go out, if it does so now.
    if (!replay) throw error;
    log.warn(`[ws-manager] #${slug} message could not be kept:`, messageOf(error));
  }
  replay?.add(row);
  return { sent: Boolean(replay), queued: !replay };
}

function rowOf(slug: string, command: ChannelCommand, pictures: MessagePicture[]): OfflineQueueRow {
  const { clientRequestId, content, parentId, alsoSendToChannel } = command;
  return {
    id: isClientRequestId(clientRequestId) ? clientRequestId : randomUUID(),
    channel_slug: slug,
    content: String(content ?? ""),
    parent_id: typeof parentId === "string" && parentId ? parentId : null,
    created_at: 0,
    ...(alsoSendToChannel === true && { also_send: true }),
    ...(pictures.length > 0 && { pictures }),
  };
}

/** As the engine says it of a message that it refuses. */
const NOT_TAKEN = { type: "command_ack", commandType: "channel.message", applied: false };

export interface ReplayOptions {
  session: PoolSession;
  clock: Clock;
  onTransmit(text: string): void;
  /** Resolves when the engine has shown on the socket that it is there. */
  answered(): Promise<void>;
}

/** Sends on the entry's socket what was queued for its channel, and what is written while it is open. */
export function replayQueue(
  { ws: socket, slug, channelId }: Pick<ChannelPoolEntry, "ws" | "slug" | "channelId">,
  { session, clock, onTransmit, answered }: ReplayOptions,
): OfflineReplay {
  const replay = createOfflineReplay({
    ...clock,
    getQueue() {
      const waiting = getOfflineQueue(slug);
      const own = waiting.filter((row) => isMeantFor(channelId, row));
      if (own.length < waiting.length) tellStranded(slug);
      // The engine would close the socket on it each time, and all that was written after it would wait for ever.
      const impossible = own.filter(({ content, pictures }) => tooLongWords(content, pictures?.length));
      for (const { id } of impossible) refuseOfflineMessage(id);
      return own.filter((row) => !impossible.includes(row));
    },
    remove: removeOfflineMessage,
    isValidId: isClientRequestId,
    transmit(frame) {
      if (socket?.readyState !== WS_OPEN) throw new Error("the socket is not open");
      if (frame.clientRequestId) noteSent(frame.clientRequestId);
      onTransmit(frame.content);
      wsSend(socket, JSON.stringify(frame));
    },
    async upload(row) {
      try {
        return await uploadPictures(session, row);
      } catch (error) {
        // On a dead line it says nothing of the pictures: they and all that follows wait for the next socket.
        await answered();
        throw error;
      }
    },
    onRefusal: explainRefusal,
    onGiveUp(id, reason) {
      if (reason !== "attempts") refuseOfflineMessage(id);
      // The engine's reasons the pages have from it.
      if (reason === "attempts" || reason === "uploads")
        pushToWindows("qor:channel-event", { slug, ...NOT_TAKEN, clientRequestId: id });
      log.warn(`[ws-manager] #${slug} queued send ${id} not delivered this connection (${reason}); kept for retry`);
    },
  });
  replay.start();
  return replay;
}
