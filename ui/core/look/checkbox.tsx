import type { ComponentProps } from "react";
import { mergeClassNames } from "./merge-class-names";

export interface CheckboxProps extends Omit<ComponentProps<"input">, "type" | "checked" | "onChange" | "ref"> {
  /** "some": part of what the box stands for is on. */
  checked: boolean | "some";
  onChange?: (checked: boolean) => void;
}

/** A box with its words, which are its children. Without words it needs an `aria-label`. */
export function Checkbox({ checked, onChange, className, children, ...rest }: CheckboxProps) {
  return (
    <label className={mergeClassNames("check", className)}>
      <input
        type="checkbox"
        ref={(box) => {
          if (box) box.indeterminate = checked === "some";
        }}
        checked={checked === true}
        onChange={(event) => onChange?.(event.target.checked)}
        {...rest}
      />
      {children}
    </label>
  );
}
