export interface ChangeGate {
  /** Whether a change is on its way. */
  isBusy: () => boolean;
  run: <T>(change: () => Promise<T>) => Promise<T>;
  /** Asks until nothing was changed between question and answer: an older list would take the change back. */
  settled: <T>(ask: () => Promise<T>, signal?: AbortSignal) => Promise<T>;
}

/** Keeps what a screen changes and what it loads apart. */
export function changeGate(): ChangeGate {
  let begun = 0;
  let running = 0;
  const waiting: (() => void)[] = [];
  const rest = () => running > 0 && new Promise<void>((resolve) => void waiting.push(resolve));
  return {
    isBusy: () => running > 0,
    async run(change) {
      begun++;
      running++;
      try {
        return await change();
      } finally {
        running--;
        if (running === 0) for (const goOn of waiting.splice(0)) goOn();
      }
    },
    async settled(ask, signal) {
      for (;;) {
        await rest();
        const before = begun;
        const answer = await ask();
        if (begun === before || signal?.aborted) return answer;
      }
    },
  };
}
