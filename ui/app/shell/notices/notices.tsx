import { getUserToken, onUserAuthCleared, onUserSignedIn } from "@core";
import { useSyncExternalStore } from "react";
import { useCrewlineNotificationsPoller } from "./use-crewline-notifications-poller";
import { useRunNotifier } from "./use-run-notifier";

function onSessionChange(listener: () => void): () => void {
  const stops = [onUserSignedIn(listener), onUserAuthCleared(listener)];
  return () => {
    for (const stop of stops) stop();
  };
}

function Pollers() {
  useCrewlineNotificationsPoller();
  useRunNotifier();
  return null;
}

/** Tells whoever is signed in what is new on their tasks and of the agents' runs, whichever screen they are on. */
export function Notices() {
  const isSignedIn = useSyncExternalStore(onSessionChange, () => getUserToken() !== null);
  return isSignedIn && <Pollers />;
}
