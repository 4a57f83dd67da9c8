import type { LucideIcon } from "lucide-react";
import type { ComponentProps, KeyboardEvent, ReactNode } from "react";
import { Icon } from "./icon";
import { mergeClassNames } from "./merge-class-names";

export interface RowProps extends Omit<ComponentProps<"div">, "children"> {
  /** What leads the line: an icon, or an avatar as `mark`. */
  icon?: LucideIcon;
  mark?: ReactNode;
  label: ReactNode;
  /** Counts and marks at the end. */
  trailing?: ReactNode;
  /** Small buttons that show while the row is in hand. */
  actions?: ReactNode;
  /** The row stands for what is open. */
  active?: boolean;
  unread?: boolean;
}

/** A line of the sidebar or of a list. With `onClick` it is a button that may hold others. */
export function Row(props: RowProps) {
  const { icon, mark, label, trailing, actions, active, unread, className, onClick, onKeyDown, ...rest } = props;
  const press = (event: KeyboardEvent<HTMLDivElement>) => {
    onKeyDown?.(event);
    if (event.defaultPrevented || event.target !== event.currentTarget) return;
    if (event.key !== "Enter" && event.key !== " ") return;
    event.preventDefault();
    event.currentTarget.click();
  };
  const pressable = onClick ? { role: "button", tabIndex: 0, onClick, onKeyDown: press } : { onKeyDown };
  return (
    <div
      className={mergeClassNames("row", active && "active", unread && "unread", className)}
      aria-current={active || undefined}
      {...pressable}
      {...rest}
    >
      {icon ? <Icon icon={icon} /> : mark}
      <span className="grow cut">{label}</span>
      {trailing}
      {actions && <RowActions>{actions}</RowActions>}
    </div>
  );
}

/** Presses inside belong to the buttons, not to the row. Keys go on: many hold for the whole window. */
function RowActions({ children }: { children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps events from the row
    // biome-ignore lint/a11y/useKeyWithClickEvents: the same
    <span className="row-acts" onClick={(event) => event.stopPropagation()}>
      {children}
    </span>
  );
}
