import type { ComponentProps } from "react";
import { mergeClassNames } from "./merge-class-names";

/** A small button that reads as a word of the line it stands in. */
export function LinkButton({ className, ...rest }: ComponentProps<"button">) {
  return <button type="button" className={mergeClassNames("link-btn", className)} {...rest} />;
}
