/*
 * Draws the options of a typeahead as a listbox that never takes the focus. The owner holds the
 * rows and the highlighted index and hears of hovers and picks by index, while the list itself
 * only remembers how far it has been drawn. Scrolling or moving the highlight extends that
 * stretch.
 */
import { AgentRing, Avatar, Icon, mergeClassNames } from "@core";
import { type UIEvent, useLayoutEffect, useState } from "react";
import { keepFocus } from "../formatting";
import type { TypeaheadRow } from "./typeahead-row";
import "./mentions.css";

/**
 * Built from the position, not from the row's key: list "m" and index 3 give "m-opt-3". The drawn
 * option and the scroll effect both use it, so they have to agree.
 */
export const typeaheadOptionId = (listId: string, index: number): string => `${listId}-opt-${index}`;

/** A workspace may have thousands of people: rows are drawn as far as somebody looks. */
const CHUNK = 60;

export interface TypeaheadListboxProps {
  id: string;
  label: string;
  rows: readonly TypeaheadRow[];
  /** The highlighted row. */
  hi: number;
  /**
   * Called when the mouse moves over a row that is not highlighted, so movement within the
   * highlighted row stays silent.
   */
  onHover?: (index: number) => void;
  onPick: (index: number) => void;
  className?: string;
}

/** The list above the text box, which keeps the focus and names the highlighted option. */
export function TypeaheadListbox({ id, label, rows, hi, onHover, onPick, className }: TypeaheadListboxProps) {
  const [seen, setSeen] = useState(CHUNK);
  // Reaches 60 rows past the highlight, so the highlighted row exists before the effect looks it
  // up. A highlight of 75 draws up to 135 rows, even if nobody has scrolled.
  const drawn = Math.max(seen, hi + CHUNK);

  useLayoutEffect(() => {
    // Both optional calls matter: an empty list has no such element, and scrollIntoView may be
    // absent where there is no layout.
    document.getElementById(typeaheadOptionId(id, hi))?.scrollIntoView?.({ block: "nearest" });
  }, [id, hi]);

  const onScroll = ({ currentTarget: { scrollTop, clientHeight, scrollHeight } }: UIEvent) => {
    // Draws more once no more than one list height is left below the visible part. It counts on
    // from drawn rather than seen, since the highlight may already have pushed drawn further.
    if (drawn < rows.length && scrollTop + 2 * clientHeight >= scrollHeight) setSeen(drawn + CHUNK);
  };

  return (
    <div
      id={id}
      role="listbox"
      aria-label={label}
      className={mergeClassNames("tq-menu typeahead", className)}
      onScroll={onScroll}
    >
      {rows.slice(0, drawn).map(({ key, icon, face, label: text, sub, trailing, title }, index) => (
        <button
          key={key}
          type="button"
          role="option"
          id={typeaheadOptionId(id, index)}
          className="tq-menu-item"
          tabIndex={-1}
          aria-selected={index === hi}
          aria-setsize={rows.length}
          aria-posinset={index + 1}
          data-hi={index === hi ? "" : undefined}
          title={title}
          onMouseDown={keepFocus}
          onMouseMove={() => index !== hi && onHover?.(index)}
          onClick={() => onPick(index)}
        >
          {face ? <Face {...face} /> : <Icon icon={icon} />}
          <span className="typeahead-words">
            <span className="cut">{text}</span>
            {sub && <span className="meta cut">{sub}</span>}
          </span>
          {trailing && <span className="tq-menu-hint">{trailing}</span>}
        </button>
      ))}
    </div>
  );
}

const Face = ({ id, name, isAgent }: NonNullable<TypeaheadRow["face"]>) =>
  isAgent ? <AgentRing size="sm" id={id} name={name} /> : <Avatar size="sm" id={id} name={name} />;
