import { bridge, perUser } from "@core";
import type { ChannelEvent } from "@shared/bridge";
import { ackedMessageId } from "../record";

/**
 * Messages that the user removed before the engine had confirmed them. The host sends them no more, but one may have been
 * on its way already, whatever channel is on screen by then; it is deleted as soon as the engine names it.
 */
const discarded = perUser(new Set<string>());

export const isDiscarded = (clientRequestId: string): boolean => discarded.has(clientRequestId);

export function deleteDiscarded(event: ChannelEvent): void {
  if (event.type !== "command_ack" || !event.clientRequestId || !discarded.delete(event.clientRequestId)) return;
  const messageId = ackedMessageId(event);
  if (messageId) void bridge()?.sendWsEvent?.(event.slug, { type: "message_delete", messageId });
}

export function discardSend(slug: string, clientRequestId: string): void {
  void bridge()
    ?.discardMessage?.(slug, clientRequestId)
    .catch(() => undefined);
  discarded.add(clientRequestId);
}
