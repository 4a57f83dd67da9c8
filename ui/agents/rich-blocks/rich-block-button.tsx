import { mergeClassNames } from "@core";
import type { ReactNode } from "react";
import { SafeLink } from "../text/safe-link";
import "./rich-blocks.css";

const VARIANTS: ReadonlyMap<string | undefined, string> = new Map([
  ["primary", "primary"],
  ["ghost", "quiet"],
  ["danger", "danger"],
]);
const SIZES: ReadonlyMap<string | undefined, string> = new Map([
  ["md", ""],
  ["lg", "large"],
]);

export interface RichBlockButtonProps {
  /** "primary", "secondary", "ghost" or "danger"; any other counts as secondary. */
  variant?: string;
  /** "sm", "md" or "lg"; any other counts as sm. */
  size?: string;
  disabled?: boolean;
  onClick?: () => void;
  type?: "button" | "submit";
  /** Makes it a link out of the program. */
  href?: string;
  title?: string;
  ariaLabel?: string;
  ariaPressed?: boolean;
  /** Only the given class, without a button's look. */
  bare?: boolean;
  className?: string;
  children?: ReactNode;
}

export function RichBlockButton(props: RichBlockButtonProps) {
  const { variant, size, disabled, onClick, type = "button", href, title, ariaLabel, ariaPressed, children } = props;
  const look = props.bare ? null : mergeClassNames("btn", VARIANTS.get(variant), SIZES.get(size) ?? "small");
  const className = mergeClassNames(look, props.className);
  if (href && !disabled) {
    return (
      <SafeLink href={href} className={className} title={title} aria-label={ariaLabel}>
        {children}
      </SafeLink>
    );
  }
  return (
    <button
      type={type}
      className={className}
      disabled={disabled}
      onClick={onClick}
      title={title}
      aria-label={ariaLabel}
      aria-pressed={ariaPressed}
    >
      {children}
    </button>
  );
}
