import { fuzzyMatchScore, rankByMatch } from "../../channels";
import { type PaletteItem, textOfPaletteItem } from "./palette-item";

const MOST_RESULTS = 50;

/** How well a text answers what was typed: the earlier the better, letters that only come in order last; below 0 not at all. */
export const paletteScore = (query: string, text: string): number => fuzzyMatchScore(query.trim(), text);

export const paletteResults = (items: readonly PaletteItem[], query: string): PaletteItem[] =>
  rankByMatch(items, query.trim(), textOfPaletteItem).slice(0, MOST_RESULTS);
