import { messageOf } from "../../shared/message-of";
import type { ShellWindow } from "../../shell";
import { openExternalUrl } from "../egress/egress";
import { log } from "../egress/log";
import { askOver, mainAppWindow } from "../windows/main-app-window";

/**
 * Hands an address to the system's browser. Whoever wanted to see it is told where that fails; one that holds a secret is
 * refused.
 */
export async function openAddress(url: string, over: ShellWindow | null = mainAppWindow()): Promise<boolean> {
  const opening = openExternalUrl(url);
  try {
    await opening;
    return true;
  } catch (error) {
    const reason = messageOf(error);
    log.warn("[qor-desktop] External link open failed:", reason);
    const message = "Couldn't open the link in a browser.";
    void askOver(over, { type: "error", title: "Link not opened", message, detail: reason, buttons: ["OK"] });
    return false;
  }
}
