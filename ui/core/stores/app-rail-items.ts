import type { LucideIcon } from "lucide-react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { windowStore } from "../session";

/** An installed app's entry in the shell. */
export interface AppRailEntry {
  id: string;
  appId: string;
  title: string;
  Icon: LucideIcon;
  badge?: string;
  /** The group of the console's navigation that the app wants to stand in. */
  section?: string;
}

/** Detail: `appId`. */
export const OPEN_APP_EVENT = "qor:open-app";
const PENDING_APP_KEY = "qor:pendingApp";

const apps = createStore<{ entries: readonly AppRailEntry[] }>(() => ({ entries: [] }));

/** The apps say what they bring, in the order in which it is shown. */
export const setAppRailItems = (entries: readonly AppRailEntry[]): void => apps.setState({ entries });

export const listAppRailItems = (): readonly AppRailEntry[] => apps.getState().entries;
export const useAppRailItems = (): readonly AppRailEntry[] => useStore(apps).entries;

/** Shows an app in the shell, now or as soon as the shell is there. */
export function openAppFromChat(appId: string): void {
  windowStore.set(PENDING_APP_KEY, appId);
  window.dispatchEvent(new CustomEvent(OPEN_APP_EVENT, { detail: { appId } }));
}

/** The app that waits to be shown, which only the first to ask gets. */
export function takePendingApp(): string | null {
  const appId = windowStore.get(PENDING_APP_KEY);
  windowStore.set(PENDING_APP_KEY, null);
  return appId;
}
