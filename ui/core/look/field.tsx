import type { ComponentProps } from "react";
import { useFieldNames } from "./labelled";
import { mergeClassNames } from "./merge-class-names";

export interface FieldProps extends ComponentProps<"input"> {
  /** For keys, addresses and code. */
  mono?: boolean;
}

export function Field({ mono, className, ...rest }: FieldProps) {
  return <input className={mergeClassNames("field", mono && "mono", className)} {...useFieldNames()} {...rest} />;
}
