import { getUserData, localStore, writeStoredJson } from "@core";
import { isRecord } from "@shared/is-record";
import type { ScheduledRun } from "./scheduled-records";
import { runAlertTime, scheduledRunOutcome } from "./scheduled-texts";

/** Which runs the user of this computer was told of, and which they have seen. */
export interface ScheduledAlertsStore {
  /** Runs that were over before it never alert. */
  baseline: number;
  read: string[];
  notified: string[];
}

export const SCHEDULED_ALERTS_CAP = 300;
export const SCHEDULED_ALERTS_CHANGED = "qor:scheduled-alerts-changed";

const storeKey = () => `qor:scheduled-alerts:${getUserData()?.id ?? "anon"}`;

const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((entry) => typeof entry === "string") : [];

export function readAlertsStore(): ScheduledAlertsStore {
  let stored: unknown;
  try {
    stored = JSON.parse(localStore.get(storeKey()) ?? "");
  } catch {
    const fresh = { baseline: Date.now(), read: [], notified: [] };
    writeStoredJson(storeKey(), fresh);
    return fresh;
  }
  const { baseline, read, notified } = isRecord(stored) ? stored : {};
  return {
    baseline: typeof baseline === "number" && Number.isFinite(baseline) ? baseline : Date.now(),
    read: textsOf(read),
    notified: textsOf(notified),
  };
}

/** Adds keys; `isSilent` for what changes nothing that anybody sees. */
export function addAlertKeys(list: "read" | "notified", keys: readonly string[], { isSilent = false } = {}): void {
  const store = readAlertsStore();
  const all = [...store[list], ...keys.filter((key) => !store[list].includes(key))];
  writeStoredJson(storeKey(), { ...store, [list]: all.slice(-SCHEDULED_ALERTS_CAP) });
  if (!isSilent) window.dispatchEvent(new Event(SCHEDULED_ALERTS_CHANGED));
}

/** A run that waited for the user alerts again when it is over. */
export const scheduledAlertKey = ({ id, outcome }: ScheduledRun): string =>
  outcome === "waiting" ? `${id}:waiting` : id;

export const unreadScheduledAlerts = (runs: readonly ScheduledRun[], store: ScheduledAlertsStore): ScheduledRun[] =>
  runs.filter(
    (run) =>
      scheduledRunOutcome(run).alert &&
      runAlertTime(run) > store.baseline &&
      !store.read.includes(scheduledAlertKey(run)),
  );

export const alertsToNotify = (runs: readonly ScheduledRun[], store: ScheduledAlertsStore): ScheduledRun[] =>
  unreadScheduledAlerts(runs, store).filter((run) => !store.notified.includes(scheduledAlertKey(run)));
