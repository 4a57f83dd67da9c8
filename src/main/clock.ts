export type TimerHandle = NodeJS.Timeout | number;

/** Time as the host's connections see it, so that a test can let hours pass. */
export interface Clock {
  now(): number;
  setTimer(callback: () => void, ms: number): TimerHandle;
  clearTimer(timer: TimerHandle | null): void;
}

export const systemClock: Clock = {
  now: Date.now,
  setTimer: setTimeout,
  clearTimer: (timer) => clearTimeout(timer ?? undefined),
};
