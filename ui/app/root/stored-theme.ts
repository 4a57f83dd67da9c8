import { mirrorThemeMode, readThemeMode, readThemePrefs, systemDarkQuery, THEME_COLORS } from "@core";

/** Gives the page the look that is stored now, which another window may have changed. */
export function applyStoredTheme(): void {
  const { themeId, mode } = readThemePrefs();
  const { classList } = document.documentElement;
  for (const { id } of THEME_COLORS) classList.toggle(`theme-${id}`, id === themeId && id !== "default");
  classList.toggle("dark", mode === "dark" || (mode === "system" && Boolean(systemDarkQuery()?.matches)));
}

/** Tells the host which mode is in force, for the window's frame, and follows the system where that was chosen. */
export function themeModeMirror(): void {
  mirrorThemeMode(readThemeMode());
  systemDarkQuery()?.addEventListener("change", ({ matches }) => {
    if (readThemeMode() === "system") document.documentElement.classList.toggle("dark", matches);
  });
}
