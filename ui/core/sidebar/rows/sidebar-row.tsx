import { type ReactNode, useState } from "react";
import { Row, type RowProps } from "../../look";

export interface SidebarRowProps extends Omit<RowProps, "actions"> {
  /** The small buttons of the row. */
  actions?: () => ReactNode;
  /** They stay, as while their menu is open. */
  keepsActions?: boolean;
}

/** A row whose buttons exist only while it is in hand: a list of a thousand stays light. */
export function SidebarRow({ actions, keepsActions, ...row }: SidebarRowProps) {
  const [isHovered, setHovered] = useState(false);
  const [isFocused, setFocused] = useState(false);
  return (
    <Row
      {...row}
      actions={(isHovered || isFocused || keepsActions) && actions?.()}
      // Unlike "enter", it also comes when a menu over the row closes.
      onPointerOver={() => setHovered(true)}
      onPointerLeave={() => setHovered(false)}
      // A press leaves the focus as well, but the pointer then moves on.
      onFocus={({ target }) => setFocused(target.matches(":focus-visible"))}
      onBlur={({ currentTarget, relatedTarget }) => currentTarget.contains(relatedTarget) || setFocused(false)}
    />
  );
}
