import { useEffect } from "react";
import { onLineBack, useVisibleInterval } from "../session";
import { useLatest } from "../use-latest";

const EVERY_MS = 30_000;
/** The click that brings the window forward may change something: that comes first. */
const AFTER_FOCUS_MS = 1_000;

/**
 * For a list of which nothing tells that somebody has changed it, maybe its own user in another window: it is looked at
 * again from time to time, when its user comes back to the window, and after a broken line.
 */
export function useLooksAgain(look: () => void): void {
  const latest = useLatest(look);
  useVisibleInterval(look, EVERY_MS);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const onFocus = () => {
      clearTimeout(timer);
      timer = setTimeout(() => latest.current(), AFTER_FOCUS_MS);
    };
    window.addEventListener("focus", onFocus);
    const stop = onLineBack(() => latest.current());
    return () => {
      clearTimeout(timer);
      window.removeEventListener("focus", onFocus);
      stop();
    };
  }, []);
}
