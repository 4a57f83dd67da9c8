import type { ComponentProps } from "react";
import { mergeClassNames } from "./merge-class-names";

export interface CountProps extends ComponentProps<"span"> {
  value: number;
  /** Above this the number reads as "99+". */
  max?: number;
}

/** A number that is for you: unread messages, open tasks. Nothing stands where there are none. */
export function Count({ value, max = 99, className, ...rest }: CountProps) {
  if (value <= 0) return null;
  return (
    <span className={mergeClassNames("count", className)} {...rest}>
      {value > max ? `${max}+` : value}
    </span>
  );
}
