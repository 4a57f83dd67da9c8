import { bridge, loadSession, onUserSignedIn, PageSpinner, pollWhileVisible } from "@core";
import { type ReactNode, useEffect, useState } from "react";
import { createAppsSync, type StartupWork, startupWork } from "./startup-work";

export const APPS_SYNC_INTERVAL_MS = 300_000;

const syncApps = createAppsSync(startupWork);

/** Starts what runs beside the screens. Gives the way to stop it. */
function startBackgroundWork(work: StartupWork, sync: () => Promise<void>): () => void {
  const reconnect = () => void work.hestomarAutoReconnect?.().catch(() => {});
  reconnect();
  const run = () => void sync();
  const stops = [
    work.watchHestomarTunnel?.(),
    pollWhileVisible(run, APPS_SYNC_INTERVAL_MS, document),
    bridge()?.onTokenRefreshed?.(run),
    onUserSignedIn(run),
    onUserSignedIn(reconnect),
  ];
  run();
  return () => {
    for (const stop of stops) stop?.();
  };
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
