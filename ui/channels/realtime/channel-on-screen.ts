import { bridge } from "@core";

let onScreen: string | null = null;

/** Whose messages the user is looking at: what comes there is neither new nor worth a notification. */
export const channelOnScreen = (): string | null => onScreen;

export function setChannelOnScreen(slug: string | null): void {
  onScreen = slug;
  void bridge()?.setActiveChannel?.(slug);
}
