import { useLatest } from "@core";
import { useEffect } from "react";

const FIRST_MS = 5_000;
const LONGEST_MS = 60_000;

/** Loads again what could not be loaded: as soon as the channel is connected, and now and then while it is. */
export function useWhenBack(isConnected: boolean, hasFailed: boolean, load: () => void): void {
  const latest = useLatest({ hasFailed, load });
  useEffect(() => {
    if (isConnected && latest.current.hasFailed) latest.current.load();
  }, [isConnected]);
  useEffect(() => {
    if (!isConnected || !hasFailed) return undefined;
    let timer: ReturnType<typeof setTimeout>;
    const loadIn = (ms: number) => {
      timer = setTimeout(() => {
        latest.current.load();
        loadIn(Math.min(2 * ms, LONGEST_MS));
      }, ms);
    };
    loadIn(FIRST_MS);
    return () => clearTimeout(timer);
  }, [isConnected, hasFailed]);
}
