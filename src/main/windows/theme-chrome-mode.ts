import type { ThemeMode } from "../../shared/bridge";
import { desktop } from "../../shell";
import { getSetting, setSetting } from "../store/local-store";
import { type ChromeKey, effectiveDark, getThemeMode } from "./theme-chrome";

/** A mode that could not be stored still holds for this session. */
let unsaved: ThemeMode | null = null;

export function currentThemeMode(): ThemeMode {
  return unsaved ?? getThemeMode({ getSetting });
}

export function keepThemeMode(mode: ThemeMode): void {
  try {
    setSetting("theme-mode", mode);
    unsaved = null;
  } catch {
    unsaved = mode;
  }
}

export function currentChromeKey(): ChromeKey {
  try {
    return effectiveDark(currentThemeMode(), desktop().theme.prefersDark()) ? "dark" : "light";
  } catch {
    return "dark";
  }
}
