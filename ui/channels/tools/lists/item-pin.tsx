/*
 * Draws an item as a small pin with its title on one line, followed by the agent mark where an
 * agent made it.
 */
import { mergeClassNames } from "@core";
import type { ComponentProps } from "react";
import { ByAgent } from "./cells";
import { isByAgent, itemTitle, type ListColumn, type ListItem } from "./record";
import "./items-in-time.css";

/**
 * Other span properties, such as handlers, pass through to the outer element. They are applied
 * last, so a title given by the caller replaces the item's own, whereas className is added to the
 * pin's class.
 */
export interface ItemPinProps extends ComponentProps<"span"> {
  item: ListItem;
  columns: readonly ListColumn[];
}

/** An item by its name alone. */
export function ItemPin({ item, columns, className, ...rest }: ItemPinProps) {
  const title = itemTitle(item, columns);
  return (
    <span className={mergeClassNames("list-pin", className)} title={title} {...rest}>
      <span className="cut">{title}</span>
      {isByAgent(item) && <ByAgent />}
    </span>
  );
}
