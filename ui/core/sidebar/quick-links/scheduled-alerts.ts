import { useSyncExternalStore } from "react";

/** What scheduled tasks have to say to the sidebar. */
export interface ScheduledAlerts {
  /** Whether the workspace has scheduled tasks at all. */
  available: boolean;
  unread: number;
}

let alerts: ScheduledAlerts = { available: false, unread: 0 };
const listeners = new Set<() => void>();

const subscribe = (listener: () => void) => {
  listeners.add(listener);
  return () => void listeners.delete(listener);
};

/** Whoever follows the scheduled runs tells here what is new. */
export function setScheduledAlerts(next: ScheduledAlerts): void {
  alerts = next;
  for (const listener of [...listeners]) listener();
}

export const useScheduledAlerts = (): ScheduledAlerts => useSyncExternalStore(subscribe, () => alerts);
