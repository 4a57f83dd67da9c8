import { type LucideIcon, X } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { Icon } from "./icon";
import { mergeClassNames } from "./merge-class-names";

export interface ChipProps extends Omit<ComponentProps<"button">, "onChange"> {
  /** Whether the filter is on. */
  pressed: boolean;
  onChange: (pressed: boolean) => void;
  icon?: LucideIcon;
}

/** A filter, of which any number can be on. */
export function Chip({ pressed, onChange, icon, className, children, ...rest }: ChipProps) {
  return (
    <button
      type="button"
      className={mergeClassNames("chip", className)}
      aria-pressed={pressed}
      onClick={() => onChange(!pressed)}
      {...rest}
    >
      {icon && <Icon icon={icon} size="sm" />}
      {children}
    </button>
  );
}

export interface PickedChipProps extends ComponentProps<"span"> {
  onRemove?: () => void;
  removeLabel?: string;
  icon?: LucideIcon;
  /** Said beside the name, such as a size. */
  detail?: ReactNode;
  disabled?: boolean;
}

/** One thing that the user has picked: a person, a file, a scope. */
export function PickedChip(props: PickedChipProps) {
  const { onRemove, removeLabel = "Remove", icon, detail, disabled, className, children, ...rest } = props;
  return (
    <span className={mergeClassNames("chip", className)} {...rest}>
      {icon && <Icon icon={icon} size="sm" />}
      {children}
      {detail && <span className="faint">{detail}</span>}
      {onRemove && (
        <button type="button" className="chip-x" aria-label={removeLabel} disabled={disabled} onClick={onRemove}>
          <Icon icon={X} size="sm" />
        </button>
      )}
    </span>
  );
}
