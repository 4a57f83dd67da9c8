import { localStore } from "@core";

const AVAILABLE_KEY = "qor:missions:available";
/** Detail: true or false. */
const AVAILABILITY_EVENT = "qor:missions-availability";

/** Whether missions have been seen to work on this device. */
export const areMissionsAvailable = (): boolean => localStore.get(AVAILABLE_KEY) === "1";

/** To be called when it changes. */
export function setMissionsAvailable(available: boolean): void {
  localStore.set(AVAILABLE_KEY, available ? "1" : null);
  window.dispatchEvent(new CustomEvent(AVAILABILITY_EVENT, { detail: available }));
}

export function onMissionsAvailability(listener: () => void): () => void {
  window.addEventListener(AVAILABILITY_EVENT, listener);
  return () => window.removeEventListener(AVAILABILITY_EVENT, listener);
}
