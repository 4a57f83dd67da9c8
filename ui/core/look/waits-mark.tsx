/*
 * Draws a span that assistive technology reads as an image named by `label`; the caller's other
 * props override these defaults.
 */
import type { ComponentProps } from "react";
import { mergeClassNames } from "./merge-class-names";

export interface WaitsMarkProps extends ComponentProps<"span"> {
  label?: string;
}

export function WaitsMark({ label = "An agent waits for you", className, ...rest }: WaitsMarkProps) {
  return (
    <span className={mergeClassNames("waits-mark", className)} role="img" aria-label={label} title={label} {...rest} />
  );
}
