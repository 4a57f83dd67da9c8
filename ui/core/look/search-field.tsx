import { Search, X } from "lucide-react";
import { type ComponentProps, useRef } from "react";
import { Icon } from "./icon";
import { IconButton } from "./icon-button";
import { useFieldNames } from "./labelled";
import { mergeClassNames } from "./merge-class-names";

export interface SearchFieldProps extends Omit<ComponentProps<"input">, "value" | "onChange" | "type" | "ref"> {
  /** Names the field where no `Labelled` does. */
  label?: string;
  /** Its sign stands beside it already. */
  bare?: boolean;
  value: string;
  onChange: (text: string) => void;
  /** Reaches the input, for callers that move the focus there. */
  ref?: React.RefObject<HTMLInputElement | null>;
}

export function SearchField({ label, bare, value, onChange, className, ref, ...rest }: SearchFieldProps) {
  const own = useRef<HTMLInputElement>(null);
  const input = ref ?? own;
  const names = useFieldNames();
  const clear = () => {
    onChange("");
    input.current?.focus();
  };
  return (
    <label className={mergeClassNames("field", className)} aria-invalid={rest["aria-invalid"] ?? names["aria-invalid"]}>
      {!bare && <Icon icon={Search} size="sm" />}
      {/* biome-ignore lint/a11y/useSemanticElements: a native search box would clear itself on Escape */}
      <input
        role="searchbox"
        ref={input}
        aria-label={label}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        {...names}
        {...rest}
      />
      {value && !rest.disabled && <IconButton icon={X} size="sm" label="Clear" tooltip={false} onClick={clear} />}
    </label>
  );
}
