import { bridge, newClientRequestId } from "@core";
import type { ChannelEvent } from "@shared/bridge";
import { discardSend } from "./discarded-sends";
import { refusalWords } from "./refusal-words";

/** The host goes on with a message that nobody has answered by then. */
const ANSWER_MS = 10_000;

/**
 * Sends a message into a channel that is not on screen. Tells whether it is there or waits for a connection, and raises the
 * engine's reason when it was refused.
 */
export async function sendElsewhere(slug: string, text: string): Promise<"sent" | "waiting"> {
  const key = newClientRequestId();
  let stop: (() => void) | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const answered = new Promise<"sent" | "waiting">((resolve, reject) => {
    let isRefused = false;
    const onEvent = (event: ChannelEvent) => {
      if (event.slug !== slug) return;
      const isOwn = event.clientRequestId === key;
      if (event.type === "command_ack" && isOwn) {
        // The reason follows.
        isRefused = event["applied"] === false;
        if (!isRefused) resolve("sent");
      } else if (event.type === "error" && (isOwn || isRefused)) {
        discardSend(slug, key);
        reject(new Error(refusalWords(String(event["error"] ?? event["code"] ?? ""))));
      }
    };
    stop = bridge()?.onChannelEvent?.(onEvent);
    timer = setTimeout(() => resolve("waiting"), ANSWER_MS);
  });
  // Whoever gives up below leaves nobody to hear of a refusal.
  answered.catch(() => undefined);
  try {
    const result = await bridge()
      ?.sendMessage?.(slug, text, null, undefined, key)
      .catch(() => undefined);
    if (!result) throw new Error("Couldn’t send — try again later.");
    if (result.ok) return await answered;
    if (!result.queued) throw new Error("Couldn’t deliver to this destination — try again later.");
    return "waiting";
  } finally {
    stop?.();
    clearTimeout(timer);
  }
}
