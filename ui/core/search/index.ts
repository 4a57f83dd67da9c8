/** The search over everything. */
export { type AppSearchParts, appSearchSlot, type CommandSurfaceTarget, type SearchableApp } from "./app-search-slot";
export { CommandPalette } from "./command-palette";
export type { PaletteItem } from "./palette-item";
export { paletteScore } from "./palette-score";
export { relativeTimeText } from "./relative-time-text";
export { OPEN_PALETTE_EVENT } from "./use-palette-opening";
