import { type EmojiItem, emojiSections, keywordsOf, searchEmoji } from "./emoji-sections";
import { applySkinTone, stripSkinTone } from "./skin-tones";

/** One button of a picker. */
export interface EmojiCell {
  /** As it is inserted. */
  glyph: string;
  keywords: string;
  recent: boolean;
}

export interface PickerSection {
  id: string;
  label: string;
  /** Read out in place of the label. */
  spoken?: string;
  cells: EmojiCell[];
}

const recentCell = (glyph: string): EmojiCell => ({
  glyph,
  keywords: keywordsOf(stripSkinTone(glyph)),
  recent: true,
});

/** What the full picker shows: the hits of a query, else the recent emoji as they were picked and all categories. */
export function pickerSections(query: string, tone: number, recent: readonly string[]): PickerSection[] {
  const toned = ({ emoji, keywords }: EmojiItem): EmojiCell => ({
    glyph: applySkinTone(emoji, tone),
    keywords,
    recent: false,
  });
  const categories = emojiSections();
  if (query.trim()) {
    const hits = searchEmoji(
      categories.flatMap(({ items }) => items),
      query,
    );
    return hits.length ? [{ id: "results", label: "Search results", cells: hits.map(toned) }] : [];
  }
  const shown = categories.map(({ id, label, items }): PickerSection => ({ id, label, cells: items.map(toned) }));
  return recent.length
    ? [{ id: "recent", label: "Frequently Used", spoken: "Recent emoji", cells: recent.map(recentCell) }, ...shown]
    : shown;
}
