/*
 * Joins a search field to the emoji grid for both pickers. The caller owns the query, the refs and
 * the sections, already filtered; this part only passes typing up and turns keys in the field into
 * a pick or a move into the grid.
 */
import { isComposingKeyEvent, SearchField } from "@core";
import type { KeyboardEvent, RefObject } from "react";
import { EmojiGridView, focusCell } from "./emoji-grid-view";
import type { EmojiCell, PickerSection } from "./picker-sections";

export interface EmojiFinderProps {
  query: string;
  onQuery: (query: string) => void;
  placeholder: string;
  search: RefObject<HTMLInputElement | null>;
  body: RefObject<HTMLDivElement | null>;
  sections: readonly PickerSection[];
  /** What Enter in the search field picks. */
  first: string | undefined;
  columns: number;
  titleOf: (cell: EmojiCell) => string;
  /** Said when nothing matches. */
  none: string;
  onPick: (glyph: string) => void;
}

/** The search field and the emoji that it leaves. */
export function EmojiFinder(props: EmojiFinderProps) {
  const { query, onQuery, placeholder, search, body, sections, first, columns, titleOf, none, onPick } = props;
  const onSearchKey = (event: KeyboardEvent) => {
    // Without a first emoji there is nothing to pick or to move to. While an input method is
    // composing, Enter and the arrows belong to it.
    if (first === undefined || isComposingKeyEvent(event.nativeEvent)) return;
    if (event.key === "Enter") onPick(first);
    else if (event.key === "ArrowDown") focusCell(body.current, 0);
    else return;
    // Reached only for the two keys handled above; others keep their normal effect in the field.
    event.preventDefault();
  };
  // The grid is keyed by the query, so each change builds it anew and its Tab stop returns to cell
  // 0 instead of pointing past a shorter list.
  return (
    <>
      <SearchField
        ref={search}
        value={query}
        onChange={onQuery}
        label="Search emoji"
        placeholder={placeholder}
        autoComplete="off"
        spellCheck={false}
        onKeyDown={onSearchKey}
      />
      <div ref={body} className="scroll emoji-body">
        {sections.length ? (
          <EmojiGridView
            key={query}
            sections={sections}
            columns={columns}
            titleOf={titleOf}
            search={search}
            onPick={onPick}
          />
        ) : (
          <p role="status" className="faint emoji-none">
            {none}
          </p>
        )}
      </div>
    </>
  );
}
