import type { MissionReadResult } from "./read-mission";

const POLL_MS = 5000;
const LONGEST_WAIT_MS = 60_000;

export interface PollEnvironment {
  setTimer: (run: () => void, ms: number) => number;
  clearTimer: (timer: number) => void;
  isVisible: () => boolean;
  /** Gives the way to stop listening. */
  onVisible: (listener: () => void) => () => void;
}

const pageEnvironment: PollEnvironment = {
  setTimer: (run, ms) => window.setTimeout(run, ms),
  clearTimer: (timer) => window.clearTimeout(timer),
  isVisible: () => document.visibilityState !== "hidden",
  onVisible(listener) {
    const onChange = () => document.visibilityState !== "hidden" && listener();
    document.addEventListener("visibilitychange", onChange);
    return () => document.removeEventListener("visibilitychange", onChange);
  },
};

export interface MissionPoller {
  /** Reads now. What a read under way still brings is older than the wish, and counts for nothing. */
  refresh: () => void;
  stop: () => void;
  active: () => boolean;
}

/** How long to wait for the next read; null when there is none. */
function nextWait(result: MissionReadResult, failures: number): number | null {
  if (result.ok) return result.data.mission.terminal ? null : POLL_MS;
  if (!result.retryable) return null;
  return Math.min(Math.max(POLL_MS * 2 ** (failures - 1), result.retryAfterMs ?? 0), LONGEST_WAIT_MS);
}

/** Reads a mission until it has ended, as long as somebody can see it. */
export function pollMission(
  read: () => Promise<MissionReadResult>,
  onResult: (result: MissionReadResult) => void,
  environment: PollEnvironment = pageEnvironment,
): MissionPoller {
  let timer: number | null = null;
  let isStopped = false;
  let isDueWhileHidden = false;
  let isReading = false;
  let isVoid = false;
  let failures = 0;

  const clear = () => {
    if (timer !== null) environment.clearTimer(timer);
    timer = null;
  };

  const tick = async () => {
    clear();
    if (isStopped || isReading) return;
    if (!environment.isVisible()) {
      isDueWhileHidden = true;
      return;
    }
    isReading = true;
    const result = await read();
    isReading = false;
    if (isStopped) return;
    if (isVoid) {
      isVoid = false;
      return void tick();
    }
    failures = result.ok ? 0 : failures + 1;
    onResult(result);
    const wait = nextWait(result, failures);
    // The listener may have asked for another read, or for none.
    if (wait !== null && !isStopped && !isReading) timer = environment.setTimer(() => void tick(), wait);
  };

  const unsubscribe = environment.onVisible(() => {
    if (!isDueWhileHidden) return;
    isDueWhileHidden = false;
    void tick();
  });
  void tick();

  return {
    refresh() {
      if (isStopped) return;
      isDueWhileHidden = false;
      if (isReading) isVoid = true;
      else void tick();
    },
    stop() {
      isStopped = true;
      clear();
      unsubscribe();
    },
    active: () => !isStopped && (timer !== null || isReading),
  };
}
