/*
 * Draws a remark in a span; with `error` set it also gets the danger tone, an icon and the role
 * "alert", by which screen readers announce it.
 */
import { CircleAlert } from "lucide-react";
import type { ComponentProps } from "react";
import { Icon } from "./icon";
import { mergeClassNames } from "./merge-class-names";

export interface FieldNoteProps extends ComponentProps<"span"> {
  error?: boolean;
}

export function FieldNote({ error, className, children, ...rest }: FieldNoteProps) {
  return (
    <span
      className={mergeClassNames("field-note", error && "tone-danger", className)}
      role={error ? "alert" : undefined}
      {...rest}
    >
      {error && <Icon icon={CircleAlert} size="sm" />}
      {children}
    </span>
  );
}
