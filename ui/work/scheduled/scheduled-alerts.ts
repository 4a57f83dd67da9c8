/*
 * Polls the tasks and their latest runs, sends notices for new ones through the bridge and keeps
 * the unread count in one shared snapshot. Components join through the hook, which counts
 * followers so that one timer and one set of listeners serve them all. Which runs were read or
 * notified is recorded in the alerts store, and a change there only recounts the runs at hand
 * without fetching again.
 */
import { bridge, createUserStore, getUserToken } from "@core";
import { useEffect } from "react";
import { useStore } from "zustand";
import {
  addAlertKeys,
  alertsToNotify,
  readAlertsStore,
  SCHEDULED_ALERTS_CHANGED,
  scheduledAlertKey,
  unreadScheduledAlerts,
} from "./alerts-store";
import { listScheduledRuns, listScheduledTasks } from "./scheduled-client";
import { UnavailableError } from "./scheduled-errors";
import type { ScheduledRun } from "./scheduled-records";
import { scheduledRunOutcome, scheduledTaskTitle } from "./scheduled-texts";

export const SCHEDULED_ALERTS_POLL_MS = 60_000;
const MAX_RUNS = 50;
/** More notices at once would only be in the way; the rest counts as unread. */
const MAX_NOTICES = 3;

interface Snapshot {
  /** The latest of all tasks. */
  runs: ScheduledRun[];
  titles: ReadonlyMap<string, string>;
  available: boolean;
  unread: number;
}

/**
 * Starts as available because a poll returns early while it is not; an UnavailableError turns it
 * off and so stops further requests.
 */
const snapshot = createUserStore<Snapshot>(() => ({ runs: [], titles: new Map(), available: true, unread: 0 }));

const countUnread = (runs: ScheduledRun[]) => unreadScheduledAlerts(runs, readAlertsStore()).length;
const recount = () => snapshot.setState(({ runs }) => ({ unread: countUnread(runs) }));

/**
 * The timer, a focus and a manual refresh can coincide. Two polls at once could both read the
 * notified keys before either had added its own, and announce the same run twice.
 */
let isPolling = false;

export async function pollScheduledAlerts(): Promise<void> {
  const token = getUserToken();
  if (isPolling || !token || !snapshot.getState().available) return;
  isPolling = true;
  try {
    // Both requests must succeed; if one fails, the snapshot is not filled from the other.
    const [{ tasks }, runs] = await Promise.all([listScheduledTasks(), listScheduledRuns({ limit: MAX_RUNS })]);
    // Somebody else may have signed in meanwhile; these runs are not theirs.
    if (!getUserToken()) return;
    const titles = new Map(tasks.map((task) => [task.id, scheduledTaskTitle(task)]));
    const news = alertsToNotify(runs, readAlertsStore());
    for (const run of news.slice(0, MAX_NOTICES)) {
      const { label, detail } = scheduledRunOutcome(run);
      const title = titles.get(run.task_id) ?? "Scheduled task";
      void bridge()?.notifyScheduled?.({ runId: run.id, taskId: run.task_id, title, outcome: label, snippet: detail });
    }
    // Marks all the news, not just what was shown: of five new runs three give a notice, and the
    // other two are recorded as well, so they do not turn up as notices a minute later.
    if (news.length) addAlertKeys("notified", news.map(scheduledAlertKey), { isSilent: true });
    snapshot.setState({ runs, titles, available: true, unread: countUnread(runs) });
  } catch (error) {
    // Other failures, such as a lost connection, leave the last snapshot standing, and the next
    // poll tries again.
    if (error instanceof UnavailableError)
      snapshot.setState({ runs: [], titles: new Map(), available: false, unread: 0 });
  } finally {
    isPolling = false;
  }
}

let followers = 0;
let timer: ReturnType<typeof setInterval> | undefined;
const poll = () => void pollScheduledAlerts();

export function startScheduledAlerts(): void {
  followers += 1;
  // Only the first follower sets up the timer and the listeners, but each one that joins triggers
  // a poll, so it need not wait a minute for fresh runs.
  if (followers === 1) {
    timer = setInterval(poll, SCHEDULED_ALERTS_POLL_MS);
    window.addEventListener("focus", poll);
    window.addEventListener(SCHEDULED_ALERTS_CHANGED, recount);
    // Another window of the program has marked runs read.
    window.addEventListener("storage", recount);
  }
  poll();
}

export function stopScheduledAlerts(): void {
  // Never goes below zero: at -1 the next start would only reach 0, and no timer would be set.
  followers = Math.max(0, followers - 1);
  if (followers > 0) return;
  clearInterval(timer);
  window.removeEventListener("focus", poll);
  window.removeEventListener(SCHEDULED_ALERTS_CHANGED, recount);
  window.removeEventListener("storage", recount);
}

export const markRead = (keys: readonly string[]): void => addAlertKeys("read", keys);

/**
 * Covers the runs of the last snapshot only, so at most the 50 that a poll asks for.
 */
export const markAllRead = (): void =>
  markRead(unreadScheduledAlerts(snapshot.getState().runs, readAlertsStore()).map(scheduledAlertKey));

/** The latest scheduled runs, and how many of them the user has not seen; polls for as long as somebody looks. */
export function useScheduledAlerts() {
  const alerts = useStore(snapshot);
  useEffect(() => {
    startScheduledAlerts();
    // Hands the stop function itself to React as the cleanup, which pairs each start with one
    // stop.
    return stopScheduledAlerts;
  }, []);
  return { ...alerts, markRead, markAllRead, refresh: pollScheduledAlerts };
}
