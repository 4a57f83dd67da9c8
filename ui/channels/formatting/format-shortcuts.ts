import { isApplePlatform } from "@core";
import { FORMAT_BUTTONS, type FormatKeys } from "./format-buttons";
import type { FormatKind } from "./format-text";

type ShortcutEvent = Pick<KeyboardEvent, "key" | "code" | "ctrlKey" | "metaKey" | "shiftKey" | "altKey">;

/** The letter that is typed; where that is none, such as on a Greek keyboard, what the key is called. */
const pressedKey = ({ key, code }: ShortcutEvent): string | undefined =>
  /^[a-z]$/i.test(key) ? key.toUpperCase() : /^(?:Key|Digit)(.)$/.exec(code)?.[1];

export function formatKindForShortcut(event: ShortcutEvent): FormatKind | null {
  if (!event.ctrlKey && !event.metaKey) return null;
  const pressed = pressedKey(event);
  const button = FORMAT_BUTTONS.find(
    ({ keys: { key, shift = false, alt = false } }) =>
      key === pressed && shift === event.shiftKey && alt === event.altKey,
  );
  return button?.kind ?? null;
}

const APPLE = { command: "⌘", alt: "⌥", shift: "⇧" };
const OTHER = { command: "Ctrl+", alt: "Alt+", shift: "Shift+" };

/** The keys as a button's tooltip shows them. */
export function shortcutHint({ key, shift, alt }: FormatKeys, apple = isApplePlatform()): string {
  const names = apple ? APPLE : OTHER;
  return names.command + (alt ? names.alt : "") + (shift ? names.shift : "") + key;
}

/** The keys as assistive technology reads them. */
export const spokenShortcut = (keys: FormatKeys, apple?: boolean): string =>
  shortcutHint(keys, apple)
    .replace("⌘", "Meta+")
    .replace("⌥", "Alt+")
    .replace("⇧", "Shift+")
    .replace("Ctrl+", "Control+");
