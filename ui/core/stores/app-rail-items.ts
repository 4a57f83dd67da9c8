import type { LucideIcon } from "lucide-react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";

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

const apps = createStore<{ entries: readonly AppRailEntry[] }>(() => ({ entries: [] }));

/** The apps say what they bring, in the order in which it is shown. */
export const setAppRailItems = (entries: readonly AppRailEntry[]): void => apps.setState({ entries });

export const listAppRailItems = (): readonly AppRailEntry[] => apps.getState().entries;
export const useAppRailItems = (): readonly AppRailEntry[] => useStore(apps).entries;
