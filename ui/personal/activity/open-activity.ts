import { getUiMode, goTo, windowStore } from "@core";

/** Brings the activity up from wherever the user is. */
export function openActivity(): void {
  if (getUiMode() === "classic") {
    goTo("/chat");
    return;
  }
  if (window.location.hash.startsWith("#/chat")) {
    window.dispatchEvent(new CustomEvent("qor:open-activity"));
    return;
  }
  windowStore.set("qor:pendingActivity", "1");
  goTo("/chat");
}
