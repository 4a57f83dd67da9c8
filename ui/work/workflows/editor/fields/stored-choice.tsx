import { Select, type SelectOption, type SelectProps } from "@core";

/** A select that also offers what is stored, wherever that comes from: it would show another choice in its place. */
export function StoredChoice({ options, value, ...rest }: SelectProps<string>) {
  const isKnown = options.some((option) => option.value === value);
  const all: readonly SelectOption[] = isKnown || !value ? options : [...options, { value, label: value }];
  return <Select options={all} value={value} {...rest} />;
}
