export interface PollTimes {
  firstMs: number;
  everyMs: number;
}

/**
 * Polls for as long as the page lives, also while its window is closed: that is when notices are needed most. One run at a
 * time, and one at once when the user comes back. The poll learns through `isStopped` that nobody waits for its result any
 * more.
 */
export function pollForNotices(createPoll: (isStopped: () => boolean) => () => Promise<void>, times: PollTimes) {
  const left = new AbortController();
  let running = false;
  const poll = createPoll(() => left.signal.aborted);
  const run = async () => {
    if (running) return;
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
  const timer = setInterval(() => void run(), times.everyMs);
  const comeBack = () => {
    if (document.visibilityState === "visible") void run();
  };
  document.addEventListener("visibilitychange", comeBack, { signal: left.signal });
  return () => {
    left.abort();
    clearTimeout(first);
    clearInterval(timer);
  };
}
