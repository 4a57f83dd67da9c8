import { bridge } from "@core";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";

const onScreen = createStore<{ slug: string | null }>(() => ({ slug: null }));

/** Whose messages the user is looking at: what comes there is neither new nor worth a notification. */
export const channelOnScreen = (): string | null => onScreen.getState().slug;
export const useChannelOnScreen = (): string | null => useStore(onScreen, ({ slug }) => slug);

export function setChannelOnScreen(slug: string | null): void {
  onScreen.setState({ slug });
  void bridge()?.setActiveChannel?.(slug);
}
