import { messageOf } from "../../../shared/message-of";
import { log } from "../../egress/log";
import { slugsOfQueue } from "../../store/local-store";
import { pushToWindows } from "../../windows/push-to-windows";

/** What waits for a channel that its author is no longer in would wait for ever: the pages tell them. */
export const tellStranded = (slug: string): void => pushToWindows("qor:channel-event", { slug, type: "stranded" });

export function findStranded(isOpen: (slug: string) => boolean): void {
  try {
    for (const slug of slugsOfQueue()) if (!isOpen(slug)) tellStranded(slug);
  } catch (error) {
    log.warn("[ws-manager] could not look for messages without a channel:", messageOf(error));
  }
}
