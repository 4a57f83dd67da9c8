/** The search over everything. */
export { type AppSearchParts, appSearchSlot, type CommandSurfaceTarget, type SearchableApp } from "./app-search-slot";
export { CommandPalette } from "./command-palette";
export { paletteScore } from "./palette-score";
