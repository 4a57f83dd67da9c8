import type { ThemeMode } from "../../shared/bridge";
import type { TitleBarOverlay } from "../../shell";

export type ChromeKey = "dark" | "light";

export const WINDOW_BG: Record<ChromeKey, string> = { dark: "#030712", light: "#ffffff" };

/** One height for both, so that the window's layout does not move when the theme flips. */
export const TITLEBAR: Record<ChromeKey, TitleBarOverlay> = {
  dark: { color: "#111827", symbolColor: "#9ca3af", height: 36 },
  light: { color: "#ffffff", symbolColor: "#5b626f", height: 36 },
};

export function isValidMode(mode: unknown): mode is ThemeMode {
  return mode === "light" || mode === "dark" || mode === "system";
}

export function getThemeMode(store: { getSetting(key: string): string | null }): ThemeMode {
  try {
    const mode = store.getSetting("theme-mode");
    return isValidMode(mode) ? mode : "dark";
  } catch {
    return "dark";
  }
}

export function effectiveDark(mode: ThemeMode, systemDark: boolean): boolean {
  return mode === "system" ? Boolean(systemDark) : mode !== "light";
}
