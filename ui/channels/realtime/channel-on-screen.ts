import { bridge } from "@core";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";

const onScreen = createStore<{ slug: string | null }>(() => ({ slug: null }));
let open: string | null = null;

/** Whose messages the user is looking at: what comes there is neither new nor worth a notification. */
export const channelOnScreen = (): string | null => onScreen.getState().slug;
export const useChannelOnScreen = (): string | null => useStore(onScreen, ({ slug }) => slug);

/** The channel that is open, whichever of its tabs the user looks at. */
export const openChannel = (): string | null => open;
export function setOpenChannel(slug: string | null): void {
  open = slug;
}

export function setChannelOnScreen(slug: string | null): void {
  onScreen.setState({ slug });
  void bridge()?.setActiveChannel?.(slug);
}
