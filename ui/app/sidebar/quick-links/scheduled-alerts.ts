import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";

/** What scheduled tasks have to say to the sidebar. */
export interface ScheduledAlerts {
  /** Whether the workspace has scheduled tasks at all. */
  available: boolean;
  unread: number;
}

const alerts = createStore<ScheduledAlerts>(() => ({ available: false, unread: 0 }));

/** Whoever follows the scheduled runs tells here what is new. */
export const setScheduledAlerts = (next: ScheduledAlerts): void => alerts.setState(next);

export const useScheduledAlerts = (): ScheduledAlerts => useStore(alerts);
