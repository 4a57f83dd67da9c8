import type { ComponentProps } from "react";
import { mergeClassNames } from "./merge-class-names";

export interface RadioProps extends Omit<ComponentProps<"input">, "type" | "checked" | "onChange" | "name"> {
  /** The buttons of one choice share a name. */
  name: string;
  checked: boolean;
  /** Called when this one is chosen. */
  onChange?: () => void;
}

export function Radio({ onChange, className, children, ...rest }: RadioProps) {
  return (
    <label className={mergeClassNames("check", className)}>
      <input type="radio" onChange={() => onChange?.()} {...rest} />
      {children}
    </label>
  );
}
