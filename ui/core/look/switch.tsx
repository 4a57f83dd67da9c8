/*
 * Renders a button with the role of a switch. It keeps no state: a press reports the opposite of
 * `checked`, and the switch turns once the caller passes the new value.
 */
import type { ComponentProps } from "react";
import { useGroupNames } from "./labelled";
import { mergeClassNames } from "./merge-class-names";

export interface SwitchProps extends Omit<ComponentProps<"button">, "onChange" | "children" | "role"> {
  checked: boolean;
  onChange: (checked: boolean) => void;
  /** Names the switch where no `Labelled` does. */
  label?: string;
}

export function Switch({ checked, onChange, label, className, ...rest }: SwitchProps) {
  // These names apply only without a `label`, so the two never compete.
  const names = useGroupNames();
  return (
    <button
      type="button"
      role="switch"
      className={mergeClassNames("switch", className)}
      aria-checked={checked}
      {...(label ? { "aria-label": label } : names)}
      onClick={() => onChange(!checked)}
      {...rest}
    />
  );
}
