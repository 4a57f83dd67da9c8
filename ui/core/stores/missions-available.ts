import { useEffect, useState } from "react";
import { localStore, RequestError, requestJson } from "../session";

const AVAILABLE_KEY = "qor:missions:available";
/** Detail: true or false. */
const AVAILABILITY_EVENT = "qor:missions-availability";

export const areMissionsAvailable = (): boolean => localStore.get(AVAILABLE_KEY) === "1";

export function setMissionsAvailable(available: boolean): void {
  localStore.set(AVAILABLE_KEY, available ? "1" : null);
  window.dispatchEvent(new CustomEvent(AVAILABILITY_EVENT, { detail: available }));
}

/** Asks the engine. Only a clear no hides the missions: without a network the last answer stands. */
async function probeMissionsAvailable(): Promise<void> {
  const before = areMissionsAvailable();
  const available = await requestJson("/api/user/missions?limit=1").then(
    () => true,
    (failure) => !(failure instanceof RequestError && failure.status === 404) && before,
  );
  if (available !== before) setMissionsAvailable(available);
}

let isProbed = false;

/** Whether the workspace has missions. One question a page serves everybody. */
export function useMissionsAvailable(): boolean {
  const [available, setAvailable] = useState(areMissionsAvailable);
  useEffect(() => {
    const onChange = () => setAvailable(areMissionsAvailable());
    window.addEventListener(AVAILABILITY_EVENT, onChange);
    if (!isProbed) void probeMissionsAvailable();
    isProbed = true;
    return () => window.removeEventListener(AVAILABILITY_EVENT, onChange);
  }, []);
  return available;
}
