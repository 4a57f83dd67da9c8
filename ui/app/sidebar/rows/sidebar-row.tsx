import { mergeClassNames, Row, type RowProps } from "@core";
import { type ReactNode, useState } from "react";

export interface SidebarRowProps extends Omit<RowProps, "actions"> {
  /** The small buttons of the row. */
  actions?: () => ReactNode;
}

/** A row that gets its buttons when it is first in hand: a list of a thousand stays light. */
export function SidebarRow({ actions, className, ...row }: SidebarRowProps) {
  const [wasInHand, setInHand] = useState(false);
  const take = () => setInHand(true);
  return (
    <Row
      {...row}
      className={mergeClassNames("side-row", className)}
      actions={wasInHand && actions?.()}
      onPointerOver={take}
      onFocus={take}
    />
  );
}
