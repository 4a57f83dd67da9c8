/*
 * Renders a row of buttons that acts as one radio group. The caller owns the value: a click or a
 * move reported by useRoving goes out through `onChange`, and the mark follows when the new value
 * comes back in.
 */
import type { LucideIcon } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { Count } from "./count";
import { Icon } from "./icon";
import { useGroupNames } from "./labelled";
import { mergeClassNames } from "./merge-class-names";
import { useRoving } from "./use-roving";

export interface SegmentedOption<V> {
  /**
   * Also the React key of the button, so no two options may share a value.
   */
  value: V;
  label: ReactNode;
  icon?: LucideIcon;
  /**
   * Shown even when it is 0; only an absent count leaves the badge out.
   */
  count?: number;
  disabled?: boolean;
}

export interface SegmentedProps<V> extends Omit<ComponentProps<"span">, "onChange" | "children"> {
  options: readonly SegmentedOption<V>[];
  value: V;
  onChange: (value: V) => void;
  /** Names the group where no `Labelled` does. */
  label?: string;
  /** Without a frame: for a head, a toolbar or above a list. */
  quiet?: boolean;
  /**
   * Turns off the whole group; an option's own flag turns off just that one. Both are joined for
   * the buttons and for useRoving, which have to agree.
   */
  disabled?: boolean;
}

/** One of several. */
export function Segmented<V extends string | number>(props: SegmentedProps<V>) {
  const { options, value, onChange, label, quiet, disabled, className, ...rest } = props;
  // Used when `label` is absent or empty; otherwise `aria-label` takes their place. Attributes
  // from the caller are spread last and win over either.
  const names = useGroupNames();
  const roving = useRoving({
    values: options.map((option) => option.value),
    disabled: options.map((option) => Boolean(disabled || option.disabled)),
    current: value,
    axis: "both",
    onMove: onChange,
  });
  return (
    <span
      role="radiogroup"
      className={mergeClassNames("seg", quiet && "quiet", className)}
      {...(label ? { "aria-label": label } : names)}
      {...rest}
    >
      {options.map((option) => (
        // biome-ignore lint/a11y/useSemanticElements: a native radio button cannot hold an icon and a count
        <button
          key={option.value}
          type="button"
          role="radio"
          aria-checked={option.value === value}
          disabled={disabled || option.disabled}
          onClick={() => onChange(option.value)}
          {...roving(option.value)}
        >
          {option.icon && <Icon icon={option.icon} size="sm" />}
          {option.label}
          {option.count !== undefined && <Count value={option.count} />}
        </button>
      ))}
    </span>
  );
}
