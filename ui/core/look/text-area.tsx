/*
 * Dresses TextBox as a field; the names from useFieldNames come first, so attributes given by the
 * caller replace them.
 */
import type { ComponentProps } from "react";
import { useFieldNames } from "./labelled";
import { mergeClassNames } from "./merge-class-names";
import { TextBox } from "./text-box";

export interface TextAreaProps extends ComponentProps<"textarea"> {
  mono?: boolean;
}

export function TextArea({ mono, className, ...rest }: TextAreaProps) {
  return <TextBox className={mergeClassNames("field", mono && "mono", className)} {...useFieldNames()} {...rest} />;
}
