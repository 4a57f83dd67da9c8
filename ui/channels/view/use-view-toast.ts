import { showToast } from "@core";
import { useCallback, useEffect, useRef } from "react";

export type ShowViewToast = (text: string, ms?: number) => void;

/** One short line of the channel's view: a newer text takes the place of the one before and has its own time. */
export function useViewToast(): ShowViewToast {
  const hide = useRef<(() => void) | null>(null);
  useEffect(() => () => hide.current?.(), []);
  return useCallback((text, durationMs = 3_000) => {
    hide.current?.();
    hide.current = showToast(text, { durationMs });
  }, []);
}
