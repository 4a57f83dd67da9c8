import { useSyncExternalStore } from "react";
import { listenerSet } from "../listener-set";

/** How a user wants messages shown on this computer. */

export const FONT_SCALES = [90, 100, 110, 125, 150] as const;
export type FontScale = (typeof FONT_SCALES)[number];
export type MessageClock = "24h" | "12h";
export type NameDisplay = "full" | "first";

export interface ChatPrefs {
  animations: boolean;
  underlineLinks: boolean;
  fontScale: FontScale;
  clock: MessageClock;
  nameDisplay: NameDisplay;
  /** Only accents that stay apart for red-green colour blindness. */
  colorSafe: boolean;
}

export const DEFAULT_CHAT_PREFS: ChatPrefs = {
  animations: true,
  underlineLinks: false,
  fontScale: 100,
  clock: "24h",
  nameDisplay: "full",
  colorSafe: false,
};

/** Takes each field of a stored record that holds an allowed value, and the default for the others. */
export function normaliseChatPrefs(stored: Record<string, unknown>): ChatPrefs {
  const { animations, underlineLinks, fontScale, clock, nameDisplay, colorSafe } = stored;
  const fallback = DEFAULT_CHAT_PREFS;
  return {
    animations: typeof animations === "boolean" ? animations : fallback.animations,
    underlineLinks: typeof underlineLinks === "boolean" ? underlineLinks : fallback.underlineLinks,
    fontScale: FONT_SCALES.find((scale) => scale === fontScale) ?? fallback.fontScale,
    clock: clock === "12h" || clock === "24h" ? clock : fallback.clock,
    nameDisplay: nameDisplay === "first" || nameDisplay === "full" ? nameDisplay : fallback.nameDisplay,
    colorSafe: typeof colorSafe === "boolean" ? colorSafe : fallback.colorSafe,
  };
}

export const motionEnabled = (animations: boolean, reducedMotion: boolean) => animations && !reducedMotion;

/** Attributes of the document's root element that the style sheet acts on. */
export function chatPrefAttributes(
  prefs: Pick<ChatPrefs, "animations" | "underlineLinks">,
  reducedMotion: boolean,
): { "data-tq-motion": "off" | undefined; "data-tq-links": "underline" | undefined } {
  return {
    "data-tq-motion": motionEnabled(prefs.animations, reducedMotion) ? undefined : "off",
    "data-tq-links": prefs.underlineLinks ? "underline" : undefined,
  };
}

let currentClock: MessageClock = DEFAULT_CHAT_PREFS.clock;
let currentNames: NameDisplay = DEFAULT_CHAT_PREFS.nameDisplay;

/** Sets what the labels of messages drawn from now on go by. */
export function setMessageClockPrefs(clock: MessageClock, nameDisplay: NameDisplay): void {
  currentClock = clock;
  currentNames = nameDisplay;
}

const choices = listenerSet();

/** Draws what is on screen by the latest choice. */
export const redrawMessageLabels = choices.tell;

/** For what shows times or names of messages: it is drawn again when the user chooses another form for them. */
export function useMessageLabels(): void {
  useSyncExternalStore(choices.add, () => `${currentClock} ${currentNames}`);
}

export const isTwelveHourClock = () => currentClock === "12h";
export const currentNameDisplay = () => currentNames;

/** Agents keep their whole name. */
export function displayNameFor(name: string, nameDisplay: NameDisplay, isAgent: boolean): string {
  if (nameDisplay !== "first" || isAgent) return name;
  return name.trim().split(/\s+/)[0] || name;
}

export const authorDisplayName = (name: string, isAgent: boolean) => displayNameFor(name, currentNames, isAgent);

export { authorDisplayName as displayNameWithPreference };
