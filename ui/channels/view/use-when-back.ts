import { useLatest } from "@core";
import { useEffect } from "react";

/** Loads again what could not be loaded, as soon as the channel is connected. */
export function useWhenBack(isConnected: boolean, hasFailed: boolean, load: () => void): void {
  const latest = useLatest({ hasFailed, load });
  useEffect(() => {
    if (isConnected && latest.current.hasFailed) latest.current.load();
  }, [isConnected]);
}
