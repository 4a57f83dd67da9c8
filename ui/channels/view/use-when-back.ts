import { useEffect, useRef } from "react";

/** Loads again what could not be loaded, as soon as the channel is connected. */
export function useWhenBack(isConnected: boolean, hasFailed: boolean, load: () => void): void {
  const latest = useRef({ hasFailed, load });
  latest.current = { hasFailed, load };
  useEffect(() => {
    if (isConnected && latest.current.hasFailed) latest.current.load();
  }, [isConnected]);
}
