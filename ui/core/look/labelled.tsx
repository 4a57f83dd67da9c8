import { type ComponentProps, createContext, type ReactNode, useContext, useId } from "react";
import { FieldNote } from "./field-note";
import { mergeClassNames } from "./merge-class-names";

interface FieldNames {
  fieldId: string;
  labelId: string;
  noteId: string | undefined;
  refused: boolean;
}

const FieldNamesContext = createContext<FieldNames | null>(null);

export interface LabelledProps extends Omit<ComponentProps<"div">, "title"> {
  label: ReactNode;
  /** Explains what belongs into the field. */
  note?: ReactNode;
  /** Why the answer was refused; it takes the note's place. */
  error?: ReactNode;
}

/** A name above its field. The field inside takes its name, its note and its refusal from here. */
export function Labelled({ label, note, error, className, children, ...rest }: LabelledProps) {
  const id = useId();
  const remark = error || note;
  const names = { fieldId: `${id}-field`, labelId: `${id}-label`, noteId: remark ? `${id}-note` : undefined };
  return (
    <div className={mergeClassNames("labelled", className)} {...rest}>
      <label id={names.labelId} htmlFor={names.fieldId}>
        {label}
      </label>
      <FieldNamesContext value={{ ...names, refused: Boolean(error) }}>{children}</FieldNamesContext>
      {remark && (
        <FieldNote id={names.noteId} error={Boolean(error)}>
          {remark}
        </FieldNote>
      )}
    </div>
  );
}

/** Attributes that a native field takes from the `Labelled` around it. */
export function useFieldNames(): Pick<ComponentProps<"input">, "id" | "aria-describedby" | "aria-invalid"> {
  const names = useContext(FieldNamesContext);
  if (!names) return {};
  return { id: names.fieldId, "aria-describedby": names.noteId, "aria-invalid": names.refused || undefined };
}

/** The same for a control made of several elements, which no label can point to. */
export function useGroupNames(): Pick<ComponentProps<"div">, "aria-labelledby" | "aria-describedby"> {
  const names = useContext(FieldNamesContext);
  return names ? { "aria-labelledby": names.labelId, "aria-describedby": names.noteId } : {};
}
