export type TimerHandle = NodeJS.Timeout | number;

/** Time as the host's connections see it, so that a test can let hours pass. */
export interface Clock {
  /** Milliseconds that only count up, also when the system's time is set back. */
  now(): number;
  setTimer(callback: () => void, ms: number): TimerHandle;
  clearTimer(timer: TimerHandle | null): void;
}

export const systemClock: Clock = {
  now: () => performance.now(),
  setTimer: setTimeout,
  clearTimer: (timer) => clearTimeout(timer ?? undefined),
};

/** For a request: aborts it after so long, unless `done` is called before. */
export function abortAfter(clock: Clock, ms: number): { signal: AbortSignal; done(): void } {
  const abort = new AbortController();
  const timer = clock.setTimer(() => abort.abort(), ms);
  return { signal: abort.signal, done: () => clock.clearTimer(timer) };
}
