import { leavePlace, openPlace, parseMessageAnchor, waitingThread } from "@core";

/** Back must not lead to the anchor, which would only lead here again. */
const replaceByChat = () => window.location.replace("#/chat");

/** A page that starts at a message leaves word for the shell, which is not there yet. */
export function moveMessageAnchorToPending(): boolean {
  const anchor = parseMessageAnchor(window.location.hash);
  if (!anchor) return false;
  // A reload in between must not lose the thread that a link has asked for.
  leavePlace({ kind: "channel", ...anchor, threadRootId: waitingThread() });
  replaceByChat();
  return true;
}

/**
 * Follows links to messages that are clicked in the page, before the router sees an address that it has no screen for:
 * the screen that is open would be lost. Gives the way to stop.
 */
export function followMessageAnchors(): () => void {
  const follow = (event: Event) => {
    const anchor = parseMessageAnchor(window.location.hash);
    if (!anchor) return;
    event.stopImmediatePropagation();
    replaceByChat();
    openPlace({ kind: "channel", ...anchor });
  };
  window.addEventListener("popstate", follow, { capture: true });
  return () => window.removeEventListener("popstate", follow, { capture: true });
}
