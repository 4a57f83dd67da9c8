import type { ComponentProps } from "react";
import { useFieldNames } from "./labelled";
import { mergeClassNames } from "./merge-class-names";

export interface TextAreaProps extends ComponentProps<"textarea"> {
  mono?: boolean;
}

export function TextArea({ mono, className, ...rest }: TextAreaProps) {
  return <textarea className={mergeClassNames("field", mono && "mono", className)} {...useFieldNames()} {...rest} />;
}
