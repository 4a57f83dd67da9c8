import { setTimeout as delay } from "node:timers/promises";
import type { DevToolsSession } from "../browser/devtools";

const LIST_TIMEOUT_MS = 5_000;

/** Runs in the browser's list of pages: what is not listed there yet cannot be inspected. */
const INSPECT = (targetId: string) => `new Promise((resolve) => {
  const look = () => {
    if (!document.querySelector("#pages-list .row")) return setTimeout(look, 50);
    chrome.send("inspect", ["local", ${JSON.stringify(targetId)}]);
    setTimeout(resolve, 1000);
  };
  look();
})`;

/**
 * The browser opens its developer tools for a page only from its own list of pages, so that list is opened out of sight
 * and asked to.
 */
export async function openDevTools(root: DevToolsSession, targetId: string): Promise<void> {
  const list = await root.send("Target.createTarget", { url: "chrome://inspect/#pages", hidden: true });
  try {
    const { sessionId } = await root.send("Target.attachToTarget", { targetId: list.targetId, flatten: true });
    const inspect = { expression: INSPECT(targetId), awaitPromise: true };
    await Promise.race([
      root.attached(sessionId)?.send("Runtime.evaluate", inspect),
      delay(LIST_TIMEOUT_MS, null, { ref: false }),
    ]);
  } finally {
    await root.send("Target.closeTarget", { targetId: list.targetId });
  }
}
