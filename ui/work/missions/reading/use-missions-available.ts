import { useEffect, useSyncExternalStore } from "react";
import { areMissionsAvailable, onMissionsAvailability } from "./missions-available";

let isProbed = false;

/** Whether to offer missions. One question a page serves everybody. */
export function useMissionsAvailable(): boolean {
  useEffect(() => {
    if (isProbed) return;
    isProbed = true;
    import("./probe-missions").then(({ probeMissionsAvailable }) => probeMissionsAvailable()).catch(() => undefined);
  }, []);
  return useSyncExternalStore(onMissionsAvailability, areMissionsAvailable);
}
