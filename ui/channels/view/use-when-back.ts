import { useLatest } from "@core";
import { useEffect, useRef } from "react";

const FIRST_MS = 5_000;
const LONGEST_MS = 60_000;

/** Loads again what could not be loaded: as soon as the channel is connected, and now and then while it is. */
export function useWhenBack(isConnected: boolean, hasFailed: boolean, load: () => Promise<unknown>): void {
  const latest = useLatest(load);
  const wasConnected = useRef(false);
  useEffect(() => {
    const isBack = isConnected && !wasConnected.current;
    wasConnected.current = isConnected;
    if (!isConnected || !hasFailed) return undefined;
    let wait = FIRST_MS;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isOver = false;
    const tryLater = () => {
      timer = setTimeout(tryNow, wait);
      wait = Math.min(2 * wait, LONGEST_MS);
    };
    // On a slow line it takes its time, and another try would take the place of this one.
    const tryNow = () => void latest.current().then(() => isOver || tryLater());
    if (isBack) tryNow();
    else tryLater();
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, [isConnected, hasFailed]);
}
