/** Named one-shot timers with one place that ends them all. */
export interface Timers {
  /** Starts anew when the name is taken. */
  start(name: string, ms: number, run: () => void): void;
  cancel(name: string): void;
  has(name: string): boolean;
  clear(): void;
}

export function createTimers(): Timers {
  const running = new Map<string, ReturnType<typeof setTimeout>>();
  const cancel = (name: string) => {
    clearTimeout(running.get(name));
    running.delete(name);
  };
  return {
    start(name, ms, run) {
      cancel(name);
      const timer = setTimeout(() => {
        running.delete(name);
        run();
      }, ms);
      running.set(name, timer);
    },
    cancel,
    has: (name) => running.has(name),
    clear() {
      for (const name of [...running.keys()]) cancel(name);
    },
  };
}
