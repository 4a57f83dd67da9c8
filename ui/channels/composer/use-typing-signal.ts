import { useLatest } from "@core";
import { useCallback, useEffect, useRef } from "react";

const PAUSE_MS = 500;

/** Tells others that the user types, each time that they pause. */
export function useTypingSignal(onTyping: () => void): () => void {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const latest = useLatest(onTyping);
  useEffect(() => () => clearTimeout(timer.current), []);
  return useCallback(() => {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => latest.current(), PAUSE_MS);
  }, []);
}
