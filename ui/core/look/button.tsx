import type { LucideIcon } from "lucide-react";
import type { ComponentProps, MouseEvent } from "react";
import { Busy } from "./busy";
import { Icon } from "./icon";
import { mergeClassNames } from "./merge-class-names";

/** "primary" is the next step, one on a screen; "destroy" confirms what cannot be undone. */
export type ButtonKind = "primary" | "default" | "quiet" | "danger" | "destroy";

const KIND_CLASS: Record<ButtonKind, string | undefined> = {
  primary: "primary",
  default: undefined,
  quiet: "quiet",
  danger: "danger",
  destroy: "primary danger",
};

export interface ButtonProps extends ComponentProps<"button"> {
  kind?: ButtonKind;
  small?: boolean;
  icon?: LucideIcon;
  /** While its action runs the button keeps the focus and answers no press. */
  busy?: boolean;
  busyLabel?: string;
  /** A quiet button whose words keep to the edge of the text beside it. */
  flush?: boolean | "end";
}

/** Presses of a button whose action still runs, also those that Enter in a form makes. */
export const ignorePress = (event: MouseEvent) => {
  event.preventDefault();
  event.stopPropagation();
};

export function Button({
  kind = "default",
  small,
  icon,
  busy,
  busyLabel,
  flush,
  className,
  children,
  onClick,
  ...rest
}: ButtonProps) {
  const classes = mergeClassNames(
    "btn",
    KIND_CLASS[kind],
    small && "small",
    flush && (flush === "end" ? "flush-end" : "flush"),
    className,
  );
  return (
    <button
      type="button"
      className={classes}
      aria-busy={busy || undefined}
      onClick={busy ? ignorePress : onClick}
      {...rest}
    >
      {busy ? <Busy /> : icon && <Icon icon={icon} />}
      {busy && busyLabel ? busyLabel : children}
    </button>
  );
}
