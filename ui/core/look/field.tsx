/*
 * Draws an input that takes its id, description and invalid mark from a surrounding `Labelled`;
 * what `withLightText` returns is spread later and wins.
 */
import type { ComponentProps } from "react";
import { useFieldNames } from "./labelled";
import { mergeClassNames } from "./merge-class-names";
import { withLightText } from "./text-box";

export interface FieldProps extends ComponentProps<"input"> {
  /** For keys, addresses and code. */
  mono?: boolean;
}

export function Field({ mono, className, ...rest }: FieldProps) {
  const classes = mergeClassNames("field", mono && "mono", className);
  return <input className={classes} {...useFieldNames()} {...withLightText(rest)} />;
}
