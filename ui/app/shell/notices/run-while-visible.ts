import { pollWhileVisible } from "@core";

export interface PollTimes {
  firstMs: number;
  everyMs: number;
}

/**
 * Polls while the page is on screen, one run at a time. The poll learns through `isStopped` that nobody waits for its
 * result any more.
 */
export function runWhileVisible(createPoll: (isStopped: () => boolean) => () => Promise<void>, times: PollTimes) {
  let stopped = false;
  let running = false;
  const poll = createPoll(() => stopped);
  const run = async () => {
    if (running || document.visibilityState !== "visible") return;
    running = true;
    try {
      await poll();
    } catch {
      // The next run tries again.
    } finally {
      running = false;
    }
  };
  const first = setTimeout(() => void run(), times.firstMs);
  const stop = pollWhileVisible(() => void run(), times.everyMs, document);
  return () => {
    stopped = true;
    clearTimeout(first);
    stop();
  };
}
