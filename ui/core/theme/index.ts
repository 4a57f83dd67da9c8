export { applyTheme, readThemePrefs, THEME_COLORS, type ThemeColorId, type ThemePrefs } from "./theme";
export { applyThemeMode, mirrorThemeMode, readThemeMode, systemDarkQuery } from "./theme-mode";
export { ThemePicker, type ThemePickerProps } from "./theme-picker";
export { useIsDarkTheme } from "./use-is-dark-theme";
