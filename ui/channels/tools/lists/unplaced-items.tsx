/*
 * Draws a labelled tray of items, as many as `useShownPart` lets through so far, each by the
 * caller's `draw`.
 */
import { useShownPart } from "@core";
import type { ReactNode } from "react";
import type { ListItem } from "./record";
import "./items-in-time.css";

export interface UnplacedItemsProps {
  items: readonly ListItem[];
  label: string;
  draw: (item: ListItem) => ReactNode;
}

/** The items that have no place in the view above. */
export function UnplacedItems({ items, label, draw }: UnplacedItemsProps) {
  const { shown, end } = useShownPart(items.length);
  // Comes after the hook, because React needs the same hooks in each render.
  if (items.length === 0) return null;
  return (
    <section className="list-tray" aria-label={label}>
      <h3 className="meta">{label}</h3>
      <div className="list-pins">
        {items.slice(0, shown).map(draw)}
        {end}
      </div>
    </section>
  );
}
