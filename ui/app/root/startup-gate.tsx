import {
  AGENT_RECORDS,
  bridge,
  fetchShared,
  getUserToken,
  isMainScreenComing,
  loadSession,
  onTextsLocked,
  onTextsUnwritten,
  onUserSignedIn,
  PageSpinner,
  pollWhileVisible,
  showToast,
} from "@core";
import { type ReactNode, useEffect, useState } from "react";
import { CHANNELS, DIRECT_MESSAGES } from "../../channels";
import { createAppsSync, type StartupWork, startupWork } from "./startup-work";

export const APPS_SYNC_INTERVAL_MS = 300_000;

const DISK_FULL_TEXT =
  "This computer's disk is full. What you write is kept only until Tamberlyn ends, unless you make room before.";
const LOCKED_TEXT =
  "The key ring is locked, so earlier drafts are missing. They are back once Tamberlyn starts with it open.";
const TROUBLE_MS = 10_000;

const syncApps = createAppsSync(startupWork);

/** Starts what runs beside the screens. Gives the way to stop it. */
function startBackgroundWork(work: StartupWork, sync: () => Promise<void>): () => void {
  const reconnect = () => void work.hestomarAutoReconnect?.().catch(() => {});
  reconnect();
  const run = () => void sync();
  const stops = [
    work.watchHestomarTunnel?.(),
    work.announceWaitingApprovals?.(),
    pollWhileVisible(run, APPS_SYNC_INTERVAL_MS, document),
    bridge()?.onTokenRefreshed?.(run),
    onUserSignedIn(run),
    onUserSignedIn(reconnect),
    onTextsUnwritten(() => showToast(DISK_FULL_TEXT, { tone: "danger", durationMs: TROUBLE_MS })),
    onTextsLocked(() => showToast(LOCKED_TEXT, { durationMs: TROUBLE_MS })),
  ];
  run();
  return () => {
    for (const stop of stops) stop?.();
  };
}

/**
 * What the main screen opens with is on its way by the time that the screen itself is there. It is drawn as soon as the
 * agents have come, so they come last: its lists are then whole at once.
 */
export function askForMainScreen(): void {
  if (!getUserToken() || !isMainScreenComing()) return;
  const asked = [fetchShared(CHANNELS, "all"), fetchShared(DIRECT_MESSAGES, "all"), fetchShared(AGENT_RECORDS, "all")];
  // The screen asks again for what has failed, and tells of it.
  Promise.all(asked).catch(() => undefined);
}

/** Holds the screens back until it is known who is signed in. */
export function StartupGate({ children }: { children: ReactNode }) {
  const [ready, setReady] = useState(false);

  useEffect(() => {
    let left = false;
    let stop = () => {};
    void loadSession().then(() => {
      if (left) return;
      setReady(true);
      stop = startBackgroundWork(startupWork, syncApps);
    });
    return () => {
      left = true;
      stop();
    };
  }, []);

  return ready ? children : <PageSpinner />;
}
