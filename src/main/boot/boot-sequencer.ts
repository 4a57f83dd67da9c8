import { messageOf } from "../../shared/message-of";

export interface Phase2Step {
  name: string;
  run(): unknown;
}

export interface Phase2Options {
  steps: Phase2Step[];
  settleMs?: number;
  gapMs?: number;
  fallbackMs?: number;
  mark?: (name: string) => void;
  flush?: () => void;
  logger?: { warn(...values: unknown[]): void };
  setTimer?: (run: () => void, ms: number) => NodeJS.Timeout;
  clearTimer?: (timer: NodeJS.Timeout) => void;
}

export interface Phase2 {
  run(): Promise<void>;
  onFirstInteractive(): void;
  armFallback(): void;
  hasStarted(): boolean;
  /** No further step begins. */
  stop(): void;
}

/**
 * Holds back the start-up work that a first paint does not need until the pages can be used, then does it one step at a
 * time: a burst of requests at start runs into the engine's rate limit.
 */
export function createPhase2(options: Phase2Options): Phase2 {
  const { steps, settleMs = 400, gapMs = 150, fallbackMs = 10_000, mark, flush, logger } = options;
  const { setTimer = setTimeout, clearTimer = clearTimeout } = options;
  let fallback: NodeJS.Timeout | null = null;
  let completion: Promise<void> | null = null;
  let isStopped = false;

  async function runSteps() {
    mark?.("phase2-start");
    for (const { name, run } of steps) {
      await new Promise<void>((resolve) => setTimer(resolve, gapMs));
      if (isStopped) return;
      try {
        await run();
      } catch (error) {
        logger?.warn(`[boot] phase-2 step "${name}" failed:`, messageOf(error));
      }
    }
    mark?.("phase2-done");
    flush?.();
  }

  const phase2: Phase2 = {
    run() {
      if (fallback) clearTimer(fallback);
      fallback = null;
      completion ??= runSteps();
      return completion;
    },
    onFirstInteractive() {
      if (!completion) setTimer(() => void phase2.run(), settleMs);
    },
    armFallback() {
      if (!completion && !fallback) fallback = setTimer(() => void phase2.run(), fallbackMs);
    },
    hasStarted: () => completion !== null,
    stop() {
      isStopped = true;
      if (fallback) clearTimer(fallback);
    },
  };
  return phase2;
}
