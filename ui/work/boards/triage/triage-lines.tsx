import { DialogLine, Field, Labelled, Select, type SelectOption, TextArea } from "@core";
import type { ReactNode } from "react";

interface LineProps {
  label: string;
  value: string;
  onChange: (value: string) => void;
}

interface TextLineProps extends LineProps {
  placeholder: string;
  /** More than one where much may be said. */
  rows?: number;
  required?: boolean;
  maxLength?: number;
  "data-autofocus"?: boolean;
}

/** A line of a dialog in which something is written. */
export function TextLine({ label, onChange, rows = 1, ...field }: TextLineProps) {
  const typed = { ...field, onChange: ({ target }: { target: { value: string } }) => onChange(target.value) };
  return (
    <DialogLine>
      <Labelled label={label}>{rows > 1 ? <TextArea rows={rows} {...typed} /> : <Field {...typed} />}</Labelled>
    </DialogLine>
  );
}

interface ChoiceProps extends LineProps {
  options: readonly SelectOption[];
  note?: ReactNode;
}

/** One of several, with its name. */
export const Choice = ({ label, note, ...select }: ChoiceProps) => (
  <Labelled label={label} note={note}>
    <Select {...select} />
  </Labelled>
);
