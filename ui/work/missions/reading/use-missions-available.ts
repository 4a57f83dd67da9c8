import { useEffect, useSyncExternalStore } from "react";
import { areMissionsAvailable, onMissionsAvailability } from "./missions-available";

let isProbed = false;

/** Whether to offer missions. One question a page serves everybody. */
export function useMissionsAvailable(): boolean {
  useEffect(() => {
    if (isProbed) return;
    isProbed = true;
    // The answer of the last time stands until then, and the screen comes first.
    requestIdleCallback(() => {
      import("./probe-missions").then(({ probeMissionsAvailable }) => probeMissionsAvailable()).catch(() => undefined);
    });
  }, []);
  return useSyncExternalStore(onMissionsAvailability, areMissionsAvailable);
}
