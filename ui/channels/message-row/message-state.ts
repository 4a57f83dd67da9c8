import { sanitizeText } from "@core";
import type { ChannelMessage } from "../record";
import { isStoredId } from "../record";

/** Whether the engine has the message under its id. */
export const isMessageSent = ({ id, sendStatus }: ChannelMessage): boolean =>
  isStoredId(id) && sendStatus !== "sending" && sendStatus !== "failed";

/** What a message that an integration posted says of its origin. */
export function webhookSourceLabel(metadata: ChannelMessage["metadata"]): string | null {
  if (metadata?.source !== "webhook") return null;
  const event = typeof metadata.event === "string" ? sanitizeText(metadata.event, 64) : "";
  return event ? `via webhook · ${event}` : "via webhook";
}
