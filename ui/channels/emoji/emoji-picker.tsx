/*
 * Runs the full picker: it holds the query and the skin tone, derives the sections from them and
 * the recent emoji, and hands these to the tabs and the finder. Picks and tone changes go to
 * storage as well as to the caller or the state.
 */
import { useLayoutEffect, useMemo, useRef, useState } from "react";
import { CategoryTabs } from "./category-tabs";
import { EmojiFinder } from "./emoji-finder";
import { EMOJI_COLUMNS } from "./emoji-grid";
import { type EmojiCell, pickerSections } from "./picker-sections";
import { loadRecentEmoji, pushRecentEmoji, saveRecentEmoji } from "./recent-emoji";
import { SkinToneChooser } from "./skin-tone-chooser";
import { loadSkinTone, saveSkinTone } from "./skin-tones";
import "./emoji.css";

const nameOf = ({ keywords }: EmojiCell) => keywords.split(" ")[0] ?? "";

export interface EmojiPickerProps {
  onSelect: (emoji: string) => void;
  /** In place of the stored list. */
  recent?: readonly string[];
  /** Becomes true when a popover has its place: only then can the search field take the focus. */
  shown?: boolean;
}

export function EmojiPicker({ onSelect, recent, shown = true }: EmojiPickerProps) {
  // Read once when the picker opens, so the recent row does not shift under the pointer after a
  // pick.
  const [stored] = useState(loadRecentEmoji);
  const [query, setQuery] = useState("");
  const [tone, setTone] = useState(loadSkinTone);
  const search = useRef<HTMLInputElement>(null);
  const body = useRef<HTMLDivElement>(null);
  const recentEmoji = recent ?? stored;
  // A caller that passes a new recent array on each render makes this run each time.
  const sections = useMemo(() => pickerSections(query, tone, recentEmoji), [query, tone, recentEmoji]);

  useLayoutEffect(() => {
    if (shown) search.current?.focus({ preventScroll: true });
  }, [shown]);

  const pick = (glyph: string) => {
    // The list is loaded afresh, because stored dates from the opening and would drop earlier
    // picks of the same session. This is saved even when the caller gave its own recent list.
    saveRecentEmoji(pushRecentEmoji(loadRecentEmoji(), glyph));
    onSelect(glyph);
  };
  const changeTone = (next: number) => {
    setTone(next);
    saveSkinTone(next);
  };

  return (
    <div role="dialog" aria-label="Emoji picker" className="emoji-picker">
      {!query.trim() && <CategoryTabs sections={sections} body={body} onOpen={() => setQuery("")} />}
      <EmojiFinder
        query={query}
        onQuery={setQuery}
        placeholder="Search all emoji"
        search={search}
        body={body}
        sections={sections}
        first={sections[0]?.cells[0]?.glyph}
        columns={EMOJI_COLUMNS}
        titleOf={nameOf}
        none="No emoji match"
        onPick={pick}
      />
      <SkinToneChooser tone={tone} onChange={changeTone} />
    </div>
  );
}
