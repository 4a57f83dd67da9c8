import { type ReactNode, type RefObject, useId } from "react";
import { groupPaletteRows } from "./group-palette-rows";

export interface PaletteListProps<R> {
  id: string;
  /** Stands before a row's number in its id. */
  rowId: string;
  rows: readonly R[];
  selected: number;
  onSelect: (id: string) => void;
  onRun: (row: R) => void;
  /** The group that stays in sight however long the list is. */
  lastGroup?: string;
  /** A row's icon, words and hint. */
  children: (row: R) => ReactNode;
  listRef: RefObject<HTMLDivElement | null>;
}

/** The results of a search, under the names of their groups. The search field keeps the focus. */
export function PaletteList<R extends { id: string; group: string }>(props: PaletteListProps<R>) {
  const { id, rowId, rows, selected, onSelect, onRun, lastGroup, children, listRef } = props;
  const groupId = useId();
  return (
    <div ref={listRef} className="palette-list scroll" role="listbox" id={id} aria-label="Results" tabIndex={-1}>
      {groupPaletteRows(rows).map(({ group, rows: grouped }, place) => (
        // biome-ignore lint/a11y/useSemanticElements: a part of the list box
        <div
          key={place}
          className={group === lastGroup ? "palette-group last" : "palette-group"}
          role="group"
          aria-labelledby={`${groupId}${place}`}
        >
          <span className="meta cut" id={`${groupId}${place}`}>
            {group}
          </span>
          <div>
            {grouped.map(({ row, index }) => (
              // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/useFocusableInteractive: the search field has the keys
              <div
                key={row.id}
                className="palette-row"
                role="option"
                id={`${rowId}${index}`}
                aria-selected={index === selected}
                onPointerMove={() => index !== selected && onSelect(row.id)}
                onMouseDown={(event) => event.preventDefault()}
                onClick={() => onRun(row)}
              >
                {children(row)}
              </div>
            ))}
          </div>
        </div>
      ))}
    </div>
  );
}
