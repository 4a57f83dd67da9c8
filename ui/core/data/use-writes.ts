import { useCallback, useRef, useState } from "react";
import { failureText } from "../look/failure-text";

export interface Writes {
  /** Why the last write failed. It stands until the next write; no load clears it. */
  error: string | null;
  /** Whether a write runs: for one row, or any at all. */
  running: (key?: string) => boolean;
  /**
   * Sends a change. `key` is the row that it concerns, or "create": a second write for the same key does nothing while
   * one runs. Only after a success is `onDone` called, which changes the rows or closes the form. Tells whether it went
   * through.
   */
  write: <T>(key: string, send: () => Promise<T>, onDone?: (answer: T) => void) => Promise<boolean>;
  clearError: () => void;
}

/** `otherwise` is said of a failure without words of its own. */
export function useWrites(otherwise?: string): Writes {
  const [error, setError] = useState<string | null>(null);
  const [keys, setKeys] = useState<ReadonlySet<string>>(new Set());
  // The state lags behind a second press in the same moment; this set does not.
  const open = useRef(new Set<string>());

  const write = useCallback(
    async <T>(key: string, send: () => Promise<T>, onDone?: (answer: T) => void) => {
      if (open.current.has(key)) return false;
      open.current.add(key);
      setKeys(new Set(open.current));
      setError(null);
      try {
        const answer = await send();
        onDone?.(answer);
        return true;
      } catch (failure) {
        setError(failureText(failure, otherwise));
        return false;
      } finally {
        open.current.delete(key);
        setKeys(new Set(open.current));
      }
    },
    [otherwise],
  );

  const running = useCallback((key?: string) => (key === undefined ? keys.size > 0 : keys.has(key)), [keys]);
  const clearError = useCallback(() => setError(null), []);
  return { error, running, write, clearError };
}
