/*
 * Draws a list of choices for the message box while the focus stays in that box, which is why a
 * row prevents the default of mousedown. The parent owns the rows and the selected index: a click
 * reports the row's index, and a press elsewhere asks the parent to close. Option ids come from
 * the menu id and the index, so the scrolling effect finds the very element that the render marks
 * as selected.
 */
import { beginningOf, useLatest } from "@core";
import { type ReactNode, useEffect, useRef } from "react";
import "./composer-menu.css";

export interface ComposerMenuRow {
  key: string;
  /** Stands before the words: a command, or a face. */
  lead: ReactNode;
  label: string;
  description?: string;
  hint?: string;
}

export interface ComposerMenuProps {
  id: string;
  label: string;
  rows: readonly ComposerMenuRow[];
  selectedIndex: number;
  onSelect: (index: number) => void;
  onClose: () => void;
}

export const composerOptionId = (menuId: string, index: number): string => `${menuId}-${index}`;

/** Above the message box, which keeps the focus. A press outside closes it. */
export function ComposerMenu({ id, label, rows, selectedIndex, onSelect, onClose }: ComposerMenuProps) {
  const list = useRef<HTMLDivElement>(null);
  const close = useLatest(onClose);

  useEffect(() => {
    const onPress = ({ target }: MouseEvent) => {
      // A press on the menu's opener is left alone; otherwise mousedown would close the menu and a
      // toggling click could open it again.
      const isOpener = target instanceof Element && target.closest("[data-composer-menu]");
      // With no rows drawn the ref is null, so a press counts as outside then too.
      if (!isOpener && !(target instanceof Node && list.current?.contains(target))) close.current();
    };
    document.addEventListener("mousedown", onPress);
    return () => document.removeEventListener("mousedown", onPress);
  }, []);
  useEffect(() => {
    // "nearest" leaves a row that is already in view where it is.
    document.getElementById(composerOptionId(id, selectedIndex))?.scrollIntoView?.({ block: "nearest" });
  }, [id, selectedIndex]);

  // Stands after the hooks, which have to run in the same order on each render.
  if (rows.length === 0) return null;
  return (
    <div ref={list} id={id} role="listbox" aria-label={label} className="tq-menu composer-menu">
      {rows.map(({ key, lead, label: words, description, hint }, index) => (
        <button
          key={key}
          type="button"
          role="option"
          id={composerOptionId(id, index)}
          tabIndex={-1}
          className="tq-menu-item"
          aria-selected={index === selectedIndex}
          data-hi={index === selectedIndex ? "" : undefined}
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => onSelect(index)}
        >
          {lead}
          <span className="composer-menu-words">
            <span className="cut">{words}</span>
            {description && <span className="meta cut">{beginningOf(description)}</span>}
          </span>
          {hint && <span className="tq-menu-hint mono">{hint}</span>}
        </button>
      ))}
    </div>
  );
}
