/*
 * Builds a modal emoji dialog from a plain substring search over the keyword table. The query
 * lives here, and the finder below shows the field and grid and reports picks straight to the
 * caller. A pick does not close the dialog; that is up to the caller.
 */
import { FocusTrapDialog, mergeClassNames } from "@core";
import { useRef, useState } from "react";
import { EmojiFinder } from "./emoji-finder";
import { EMOJI_KEYWORDS } from "./emoji-table";
import type { EmojiCell, PickerSection } from "./picker-sections";

const COLUMNS = 7;
const glyphOf = ({ glyph }: EmojiCell) => glyph;

export interface CompactEmojiPickerProps {
  onSelect: (emoji: string) => void;
  onClose?: () => void;
  recent?: readonly string[];
  className?: string;
}

/** A small dialog with a search field and all emoji. It remembers nothing. */
export function CompactEmojiPicker({ onSelect, onClose, recent = [], className }: CompactEmojiPickerProps) {
  const [query, setQuery] = useState("");
  const search = useRef<HTMLInputElement>(null);
  const body = useRef<HTMLDivElement>(null);

  const wanted = query.trim().toLowerCase();
  // The query is matched as one piece, spaces included, so "love red" needs those words side by
  // side. An empty query is part of every string and leaves the whole table.
  const found = EMOJI_KEYWORDS.filter(([, keywords]) => keywords.includes(wanted));
  // Recent emoji show only without a query. Sections left empty are filtered out below, so that a
  // search without a hit reaches the "No emoji" text.
  const sections: PickerSection[] = [
    {
      id: "recent",
      label: "Recent",
      spoken: "Recent emoji",
      cells: wanted ? [] : recent.map((glyph) => ({ glyph, keywords: "", recent: true })),
    },
    { id: "all", label: "", cells: found.map(([glyph, keywords]) => ({ glyph, keywords, recent: false })) },
  ];

  return (
    <FocusTrapDialog
      role="dialog"
      aria-modal="true"
      aria-label="Emoji picker"
      className={mergeClassNames("emoji-picker compact", className)}
      initialFocusRef={search}
      onEscapeKeyDown={onClose}
    >
      <EmojiFinder
        query={query}
        onQuery={setQuery}
        placeholder="Search emoji…"
        search={search}
        body={body}
        sections={sections.filter(({ cells }) => cells.length > 0)}
        first={found[0]?.[0]}
        columns={COLUMNS}
        titleOf={glyphOf}
        none="No emoji"
        onPick={onSelect}
      />
    </FocusTrapDialog>
  );
}
