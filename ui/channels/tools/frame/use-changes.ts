import { useLatest } from "@core";
import { useEffect, useRef } from "react";

const PAUSE_MS = 60;

/**
 * Loads a tool's data again, in place, when its number in `useTabNews` has risen. Changes that come close together are
 * waited for: an agent may make a hundred in a row.
 */
export function useChanges(changes: number, reload: () => void, pauseMs = PAUSE_MS): void {
  const latest = useLatest(reload);
  const seen = useRef(changes);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => {
    if (seen.current === changes) return;
    seen.current = changes;
    timer.current ??= setTimeout(() => {
      timer.current = undefined;
      latest.current();
    }, pauseMs);
  }, [changes, pauseMs]);
  useEffect(
    () => () => {
      clearTimeout(timer.current);
      timer.current = undefined;
    },
    [],
  );
}
