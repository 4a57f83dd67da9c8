import { useCallback, useRef, useState } from "react";

export interface OneAtATime<K extends string> {
  /** The key of what is under way. */
  running: K | null;
  /** Gives what `work` gives, or undefined when something else was under way: then nothing is done. */
  run: <T>(key: K, work: () => Promise<T>) => Promise<T | undefined>;
}

/** For buttons of which only one can be at work, and a second press does nothing. */
export function useOneAtATime<K extends string = string>(): OneAtATime<K> {
  const [running, setRunning] = useState<K | null>(null);
  // The state lags behind a second press in the same moment.
  const isBusy = useRef(false);
  const run = useCallback(async <T>(key: K, work: () => Promise<T>) => {
    if (isBusy.current) return undefined;
    isBusy.current = true;
    setRunning(key);
    try {
      return await work();
    } finally {
      isBusy.current = false;
      setRunning(null);
    }
  }, []);
  return { running, run };
}
