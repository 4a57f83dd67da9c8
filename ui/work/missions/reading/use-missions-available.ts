import { useEffect, useSyncExternalStore } from "react";
import { areMissionsAvailable, onMissionsAvailability } from "./missions-available";

let isProbed = false;

/** Whether to offer missions. One question a page serves everybody. */
export function useMissionsAvailable(): boolean {
  useEffect(() => {
    if (isProbed) return;
    isProbed = true;
    const probe = () =>
      import("./probe-missions").then(({ probeMissionsAvailable }) => probeMissionsAvailable()).catch(() => undefined);
    // Their place in the rail is given already, and the screen comes first. A new one would move what somebody is about to press.
    if (areMissionsAvailable()) requestIdleCallback(probe);
    else void probe();
  }, []);
  return useSyncExternalStore(onMissionsAvailability, areMissionsAvailable);
}
