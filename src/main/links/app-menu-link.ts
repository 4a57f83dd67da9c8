import { messageOf } from "../../shared/message-of";
import { openExternalUrl } from "../egress/egress";
import { log } from "../egress/log";

/** Opens one of the application's own addresses from a menu. */
export async function openMenuLink(url: string): Promise<void> {
  try {
    await openExternalUrl(url);
  } catch (error) {
    log.warn("[qor-desktop] The system browser did not open:", messageOf(error));
  }
}
