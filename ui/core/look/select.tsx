/*
 * Wraps the native select in the look of a field. The browser reports a choice as plain text,
 * which is matched against the options before the caller hears of it. Names from useFieldNames are
 * spread before the caller's own attributes, so the caller wins.
 */
import { ChevronDown } from "lucide-react";
import type { ComponentProps } from "react";
import { beginningOf } from "./clamp";
import { Icon } from "./icon";
import { useFieldNames } from "./labelled";
import { mergeClassNames } from "./merge-class-names";

export interface SelectOption<V extends string = string> {
  value: V;
  label: string;
  disabled?: boolean;
}

export interface SelectProps<V extends string> extends Omit<ComponentProps<"select">, "value" | "onChange"> {
  options: readonly SelectOption<V>[];
  /**
   * The empty text means that nothing is chosen; together with a placeholder it also turns the
   * words faint.
   */
  value: V | "";
  onChange: (value: V) => void;
  /** Shown while nothing is chosen. */
  placeholder?: string;
  /** As wide as its words instead of its place. */
  fit?: boolean;
}

export function Select<V extends string>(props: SelectProps<V>) {
  const { options, value, onChange, placeholder, fit, className, ...rest } = props;
  const names = useFieldNames();
  // Finding the option gives back a value of type V without a cast. Text that matches no option is
  // dropped.
  const choose = (text: string) => {
    const option = options.find((candidate) => candidate.value === text);
    if (option) onChange(option.value);
  };
  // The placeholder is a disabled, hidden option: it shows while the value is empty but cannot be
  // picked again. It is left out when an option already has the empty value, since two would
  // compete for it.
  return (
    <span
      className={mergeClassNames("field", fit && "fit", className)}
      aria-invalid={rest["aria-invalid"] ?? names["aria-invalid"]}
    >
      <select
        className={placeholder && !value ? "faint" : undefined}
        value={value}
        onChange={(event) => choose(event.target.value)}
        {...names}
        {...rest}
      >
        {placeholder !== undefined && !options.some((option) => option.value === "") && (
          <option value="" disabled hidden>
            {placeholder}
          </option>
        )}
        {options.map((option) => (
          <option key={option.value} value={option.value} disabled={option.disabled}>
            {beginningOf(option.label)}
          </option>
        ))}
      </select>
      <Icon icon={ChevronDown} size="sm" />
    </span>
  );
}
