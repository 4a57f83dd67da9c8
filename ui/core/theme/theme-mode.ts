import type { ThemeMode } from "@shared/bridge";
import { bridge } from "../session/bridge";
import { localStore } from "../session/page-storage";

const MODE_KEY = "theme-mode";

export const systemDarkQuery = () => window.matchMedia?.("(prefers-color-scheme: dark)");

const isThemeMode = (value: unknown): value is ThemeMode => value === "light" || value === "dark" || value === "system";

export function readThemeMode(): ThemeMode {
  const stored = localStore.get(MODE_KEY);
  return isThemeMode(stored) ? stored : "dark";
}

/** Shows the mode, stores it and hands it to the host, which colours what is not part of the page. */
export function applyThemeMode(mode: ThemeMode): void {
  const dark = mode === "dark" || (mode === "system" && Boolean(systemDarkQuery()?.matches));
  document.documentElement.classList.toggle("dark", dark);
  localStore.set(MODE_KEY, mode);
  mirrorThemeMode(mode);
}

/** A host that is missing or refuses leaves the window's own parts as they were. */
export function mirrorThemeMode(mode: ThemeMode): void {
  try {
    bridge()
      ?.setThemeMode?.(mode)
      .catch(() => {});
  } catch {
    // see above
  }
}
