import { EMOJI_CATEGORIES, EMOJI_KEYWORDS } from "./emoji-table";

export interface EmojiItem {
  emoji: string;
  keywords: string;
}

export interface EmojiSection {
  id: string;
  label: string;
  items: EmojiItem[];
}

/** The words of each emoji; a later row of the same emoji only helps the compact picker to find it. */
const keywordsByEmoji = new Map([...EMOJI_KEYWORDS].reverse());

export const keywordsOf = (emoji: string): string => keywordsByEmoji.get(emoji) ?? "";

/** Every emoji once, by category. */
export function emojiSections(): EmojiSection[] {
  const left = new Set(EMOJI_KEYWORDS.map(([emoji]) => emoji));
  const sections = EMOJI_CATEGORIES.map(({ id, label, emoji = [...left] }) => ({
    id,
    label,
    items: emoji.filter((one) => left.delete(one)).map((one) => ({ emoji: one, keywords: keywordsOf(one) })),
  }));
  return sections.filter(({ items }) => items.length > 0);
}

/** The items that have every word of the query, or are it. */
export function searchEmoji<Item extends EmojiItem>(items: readonly Item[], query: string): Item[] {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean);
  return items.filter(({ emoji, keywords }) => words.every((word) => keywords.includes(word) || word === emoji));
}
