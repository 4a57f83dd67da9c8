/*
 * Joins the stored colour with the mode for reading, and for applying sets the colour's class on
 * the root element, stores the colour and leaves the mode to `applyThemeMode`.
 */
import type { ThemeMode } from "@shared/bridge";
import { localStore } from "../session/page-storage";
import { applyThemeMode, readThemeMode } from "./theme-mode";

const COLOR_KEY = "theme-color";

/** The colour themes of the classic skin. The swatch is only the picker's dot; the style sheet has the palettes. */
export const THEME_COLORS = [
  { id: "default", label: "Zinc", swatch: "#71717a" },
  { id: "ocean", label: "Ocean", swatch: "#3b82f6" },
  { id: "violet", label: "Violet", swatch: "#8b5cf6" },
  { id: "emerald", label: "Emerald", swatch: "#10b981" },
  { id: "sunset", label: "Sunset", swatch: "#f97316" },
  { id: "rose", label: "Rose", swatch: "#e11d48" },
] as const;

export type ThemeColorId = (typeof THEME_COLORS)[number]["id"];

export interface ThemePrefs {
  themeId: ThemeColorId;
  mode: ThemeMode;
}

export function readThemePrefs(): ThemePrefs {
  const stored = localStore.get(COLOR_KEY);
  // A missing or unknown id gives the first entry, "default".
  const color = THEME_COLORS.find(({ id }) => id === stored) ?? THEME_COLORS[0];
  return { themeId: color.id, mode: readThemeMode() };
}

export function applyTheme(themeId: ThemeColorId, mode: ThemeMode): void {
  const { classList } = document.documentElement;
  // All colour classes go first, so that two palettes never stand together: from violet to ocean,
  // `theme-violet` leaves before `theme-ocean` comes. "default" has no class, so removing is all
  // it needs.
  classList.remove("light", ...THEME_COLORS.map(({ id }) => `theme-${id}`));
  if (themeId !== "default") classList.add(`theme-${themeId}`);
  localStore.set(COLOR_KEY, themeId);
  applyThemeMode(mode);
}
