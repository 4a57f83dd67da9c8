import { parseMessageAnchor, windowStore } from "@core";

/** Back must not lead to the anchor, which would only lead here again. */
const replaceByChat = () => window.location.replace("#/chat");

/** A page that starts at a message leaves word for the shell, which is not there yet. */
export function moveMessageAnchorToPending(): boolean {
  const anchor = parseMessageAnchor(window.location.hash);
  if (!anchor) return false;
  windowStore.set("qor:pendingChannel", anchor.slug);
  windowStore.set("qor:pendingMessage", anchor.messageId);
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
    windowStore.set("qor:pendingChannel", anchor.slug);
    windowStore.set("qor:pendingMessage", anchor.messageId);
    windowStore.set("qor:pendingThread", null);
    replaceByChat();
    window.dispatchEvent(new CustomEvent("qor:select-channel", { detail: anchor }));
  };
  window.addEventListener("popstate", follow, { capture: true });
  return () => window.removeEventListener("popstate", follow, { capture: true });
}
