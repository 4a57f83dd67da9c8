import type { ComponentProps } from "react";
import { mergeClassNames } from "./merge-class-names";

/** The keys that do the same as what they stand beside. */
export function Kbd({ className, ...rest }: ComponentProps<"kbd">) {
  return <kbd className={mergeClassNames("key", className)} {...rest} />;
}
