import { messageOf } from "../../../shared/message-of";
import { log } from "../../egress/log";
import { getOfflineQueue } from "../../store/local-store";
import { pushToWindows } from "../../windows/push-to-windows";

/** What waits for a channel that its author is no longer in would wait for ever: the pages tell them. */
export const tellStranded = (slug: string): void => pushToWindows("qor:channel-event", { slug, type: "stranded" });

export function findStranded(isOpen: (slug: string) => boolean): void {
  try {
    const slugs = new Set(getOfflineQueue().map(({ channel_slug }) => channel_slug));
    for (const slug of slugs) if (!isOpen(slug)) tellStranded(slug);
  } catch (error) {
    log.warn("[ws-manager] could not look for messages without a channel:", messageOf(error));
  }
}
