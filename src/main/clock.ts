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
