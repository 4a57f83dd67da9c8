import type { ReactNode } from "react";
import { mergeClassNames } from "../look";
import { ShownPart } from "./shown-part";

export interface CheckListProps<T extends { id: string }> {
  label: string;
  items: readonly T[];
  chosen: ReadonlySet<string>;
  onChange: (chosen: ReadonlySet<string>) => void;
  /** The words beside the box. */
  children: (item: T) => ReactNode;
}

/** Whether every listed item is ticked, whatever else is. */
export const areAllChosen = (items: readonly { id: string }[], chosen: ReadonlySet<string>): boolean =>
  items.every(({ id }) => chosen.has(id));

/** Ticks all listed items, or unticks them when all are ticked; what is not listed stays. */
export function withAllToggled(items: readonly { id: string }[], chosen: ReadonlySet<string>): ReadonlySet<string> {
  const next = new Set(chosen);
  const isUnticking = areAllChosen(items, chosen);
  for (const { id } of items) isUnticking ? next.delete(id) : next.add(id);
  return next;
}

/** What was stored when a list was loaded, and what has been ticked since. */
export interface Ticks {
  stored: ReadonlySet<string>;
  chosen: ReadonlySet<string>;
}

/** Makes only the changes of the ticks to what is stored now: somebody else may have changed it meanwhile. */
export function withTicks(storedNow: ReadonlySet<string>, { stored, chosen }: Ticks): ReadonlySet<string> {
  const next = new Set(storedNow);
  for (const id of stored) if (!chosen.has(id)) next.delete(id);
  for (const id of chosen) if (!stored.has(id)) next.add(id);
  return next;
}

/** Some of many: a scrolling list of tick boxes with room for more than a word each. */
export function CheckList<T extends { id: string }>({ label, items, chosen, onChange, children }: CheckListProps<T>) {
  const toggle = (id: string) => {
    const next = new Set(chosen);
    if (!next.delete(id)) next.add(id);
    onChange(next);
  };
  return (
    <ul className="check-list scroll" aria-label={label}>
      <ShownPart of={items} inList>
        {(item) => (
          <li key={item.id}>
            <label className={mergeClassNames("check-list-row", chosen.has(item.id) && "active")}>
              <span className="check">
                <input type="checkbox" checked={chosen.has(item.id)} onChange={() => toggle(item.id)} />
              </span>
              {children(item)}
            </label>
          </li>
        )}
      </ShownPart>
    </ul>
  );
}
