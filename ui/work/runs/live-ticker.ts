export const RUN_LIVE_REFRESH_MS = 7000;
export const RUN_LIVE_MAX_MS = 30 * 60_000;
/** Every so many ticks the run itself is read again. */
export const RUN_RECHECK_EVERY = 4;

export interface LiveTickerOptions {
  tick: () => void;
  keepGoing: () => boolean;
  /** Nobody has done anything for half an hour. */
  onExpire: () => void;
  intervalMs?: number;
  maxMs?: number;
}

/** Ticks while the window is on screen, for half an hour at most. Gives the way to stop. */
export function startLiveTicker(options: LiveTickerOptions): () => void {
  const { tick, keepGoing, onExpire, intervalMs = RUN_LIVE_REFRESH_MS, maxMs = RUN_LIVE_MAX_MS } = options;
  if (!keepGoing()) return () => {};
  const startedAt = Date.now();
  const beat = () => {
    if (!keepGoing()) return stop();
    if (Date.now() - startedAt >= maxMs) {
      stop();
      return onExpire();
    }
    if (document.visibilityState === "visible") tick();
  };
  const timer = setInterval(beat, Math.min(10_000, Math.max(5_000, intervalMs)));
  const stop = () => clearInterval(timer);
  return stop;
}
