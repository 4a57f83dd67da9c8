import { Field } from "@core";

const hasOptions = (columnType: string) => columnType.endsWith("select");

/** The options of a new column as they were written; undefined where there are none. */
export function optionsIn(line: string, columnType: string): { value: string; color: "gray" }[] | undefined {
  const values = new Set(hasOptions(columnType) ? line.split(",").map((part) => part.trim()) : []);
  values.delete("");
  return values.size > 0 ? [...values].map((value) => ({ value, color: "gray" })) : undefined;
}

export interface OptionsFieldProps {
  columnType: string;
  value: string;
  onChange: (line: string) => void;
}

/** For the types that are chosen from a list: without it there would be nothing to choose. */
export const OptionsField = ({ columnType, value, onChange }: OptionsFieldProps) =>
  hasOptions(columnType) && (
    <Field
      aria-label="Options"
      placeholder="Options (comma-separated): Open, In Progress, Done"
      value={value}
      onChange={({ target }) => onChange(target.value)}
    />
  );
