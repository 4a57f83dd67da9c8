/*
 * Draws the emoji sections as grids and moves the focus between their cells by key. Cells carry
 * one running index across all sections, and the state holds the index of the single cell that Tab
 * reaches. A key asks the grid arithmetic for a target and focuses it; the focus event then
 * updates the state, so keyboard and other focus changes take the same path.
 */
import { isComposingKeyEvent } from "@core";
import { type KeyboardEvent, type RefObject, useState } from "react";
import { gridRows, moveInEmojiGrid } from "./emoji-grid";
import type { EmojiCell, PickerSection } from "./picker-sections";

const MOVES = ["ArrowLeft", "ArrowRight", "ArrowUp", "ArrowDown", "Home", "End", "PageUp", "PageDown"];

/**
 * Cells are counted in document order, which matches the running index as long as nothing else in
 * the container has the class emoji-cell. A missing container or an index out of range does
 * nothing.
 */
export function focusCell(grids: Element | null, index: number): void {
  const button = grids?.querySelectorAll<HTMLElement>(".emoji-cell")[index];
  // The browser's own scrolling on focus is held back, so that the next line moves the list no
  // further than needed.
  button?.focus({ preventScroll: true });
  // The method is called only if it exists, since DOMs such as jsdom lack it.
  button?.scrollIntoView?.({ block: "nearest" });
}

export interface EmojiGridViewProps {
  sections: readonly PickerSection[];
  columns: number;
  titleOf: (cell: EmojiCell) => string;
  search: RefObject<HTMLInputElement | null>;
  onPick: (glyph: string) => void;
}

/** The cells of all sections. They are one stop for Tab; the arrows go on from there, and up to the search field. */
export function EmojiGridView({ sections, columns, titleOf, search, onPick }: EmojiGridViewProps) {
  const [stop, setStop] = useState(0);
  const sizes = sections.map(({ cells }) => cells.length);

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    // Enter and Space are not among the moves, so they still click the focused button.
    if (isComposingKeyEvent(event.nativeEvent) || !MOVES.includes(event.key)) return;
    event.preventDefault();
    // These rows span all sections, so an arrow can cross from one section into the next.
    const target = moveInEmojiGrid(gridRows(sizes, columns), stop, event.key);
    if (target === "search") search.current?.focus();
    else focusCell(event.currentTarget, target);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the buttons inside
    <div onKeyDown={onKeyDown}>
      {sections.map(({ id, label, spoken, cells }, at) => {
        // The running index of the section's first cell: with sizes 3 and 10 the second section
        // starts at 3.
        const first = sizes.slice(0, at).reduce((sum, size) => sum + size, 0);
        const cellButton = (index: number) => {
          const cell = cells[index]!;
          return (
            <button
              type="button"
              className="emoji-cell"
              tabIndex={first + index === stop ? 0 : -1}
              title={titleOf(cell) || undefined}
              aria-label={cell.recent ? `Recent ${cell.glyph}` : cell.glyph}
              onFocus={() => setStop(first + index)}
              onClick={() => onPick(cell.glyph)}
            >
              {cell.glyph}
            </button>
          );
        };
        // Here the rows cover one section and count from 0, as its cells do; cellButton adds the
        // offset.
        return (
          <section key={id} data-section={id}>
            {label && <h3 className="meta emoji-heading">{label}</h3>}
            {/* biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: the arrow keys go from cell to cell */}
            <table role="grid" aria-label={spoken ?? (label || "Emoji")} className="emoji-grid">
              <tbody>
                {gridRows([cells.length], columns).map((row) => (
                  <tr key={row[0]}>
                    {row.map((index) => (
                      <td key={index}>{cellButton(index)}</td>
                    ))}
                  </tr>
                ))}
              </tbody>
            </table>
          </section>
        );
      })}
    </div>
  );
}
