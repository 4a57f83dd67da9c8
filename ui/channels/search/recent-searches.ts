/*
 * Keeps a short list of recent searches in local storage, the newest first. Adding works on a
 * given list and returns a new one, so nothing is stored until the caller saves the result.
 */
import { cutText, localStore, stripControlChars } from "@core";
import { foldForMatch } from "./match-score";

export const RECENT_SEARCHES_KEY = "qor:search:recent";

const MAX_ENTRIES = 6;
const MIN_LENGTH = 2;
const MAX_LENGTH = 80;

/** Puts a search first; one that differs only in case or accents makes way for it. */
export function addRecentSearch(searches: readonly string[], text: string): string[] {
  const search = cutText(stripControlChars(text).replace(/\s+/g, " ").trim(), MAX_LENGTH);
  if (search.length < MIN_LENGTH) return [...searches];
  const folded = foldForMatch(search);
  // Equal entries go before the cut to six, so repeating a search moves it up: "frost" added to
  // ["ice", "Frost"] gives ["frost", "ice"].
  return [search, ...searches.filter((other) => foldForMatch(other) !== folded)].slice(0, MAX_ENTRIES);
}

export function parseRecentSearches(stored: string | null | undefined): string[] {
  try {
    const list: unknown = JSON.parse(stored ?? "");
    if (!Array.isArray(list)) return [];
    // Entries that do not fit are dropped one by one; text that is not JSON costs the whole list.
    const isSearch = (entry: unknown) => typeof entry === "string" && entry !== "" && entry.length <= MAX_LENGTH;
    return list.filter(isSearch).slice(0, MAX_ENTRIES);
  } catch {
    return [];
  }
}

export const loadRecentSearches = (): string[] => parseRecentSearches(localStore.get(RECENT_SEARCHES_KEY));

export function saveRecentSearches(searches: readonly string[]): void {
  localStore.set(RECENT_SEARCHES_KEY, JSON.stringify(searches));
}
