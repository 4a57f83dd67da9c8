/*
 * Draws the inputs for a list of specs and reports each edit under the key of its spec. FlowFields
 * lays out the rows, OneField leaves out what has no use and picks a component by kind, and that
 * component reads its value from the shared values. No values are kept here: an edit goes up
 * through onChange and comes back down in values.
 */
import { Field, FieldNote, TextArea } from "@core";
import { type ReactNode, useId } from "react";
import { jsonObjectTextIsBad } from "../../model";
import type { ChoiceSpec, FieldRow, FieldSpec, FieldValues, NumberSpec, TextSpec } from "./field-spec";
import { fieldLabel } from "./field-spec";
import { StoredChoice } from "./stored-choice";
import { suggestionsId, useNameOf } from "./suggestions";

interface FieldProps<Spec> {
  spec: Spec;
  values: FieldValues;
  /** Undefined when there is no value any more. */
  onChange: (key: string, value: string | number | undefined) => void;
}

/**
 * Objects, null and booleans become empty text instead of "[object Object]" or "null", while a
 * stored 0 stays "0".
 */
const textOf = (value: unknown) => (typeof value === "string" || typeof value === "number" ? String(value) : "");

function TextField({ spec, values, onChange }: FieldProps<TextSpec>) {
  const { key, placeholder, title, rows, mono, jsonError, suggests } = spec;
  const noteId = useId();
  const value = textOf(values[key]);
  // Called without suggests too, as a hook has to run in each render; the name is undefined then.
  const name = useNameOf(suggests, value);
  // Text is checked just where the spec brings a jsonError. An error doesn't hold the edit back:
  // onChange gets the bad text as well.
  const error = jsonError && jsonObjectTextIsBad(value) ? jsonError : null;
  const attributes = {
    mono,
    placeholder,
    title,
    value,
    "aria-label": fieldLabel(key),
    "aria-invalid": error ? true : undefined,
    "aria-describedby": error ? noteId : undefined,
  };
  if (suggests) {
    // The span around the input carries the mono class, and a plain input has no such attribute.
    const { mono: _, ...input } = attributes;
    return (
      <span className="field mono">
        <input {...input} list={suggestionsId(suggests)} onChange={(event) => onChange(key, event.target.value)} />
        {name && <span className="faint cut">{name}</span>}
      </span>
    );
  }
  if (!rows) return <Field {...attributes} onChange={(event) => onChange(key, event.target.value)} />;
  return (
    <div>
      <TextArea {...attributes} rows={rows} onChange={(event) => onChange(key, event.target.value)} />
      {error && (
        <FieldNote id={noteId} error>
          {error}
        </FieldNote>
      )}
    </div>
  );
}

/**
 * The entry for no choice has the value "", which is reported as undefined. While nothing is
 * stored, otherwise is shown but not reported.
 */
function ChoiceField({ spec, values, onChange }: FieldProps<ChoiceSpec>) {
  // Renamed, since textOf of this module is needed below for the stored value.
  const { key, choices, otherwise = "", none, textOf: labelOf = String, title } = spec;
  const options = choices.map((value) => ({ value, label: labelOf(value) }));
  return (
    <StoredChoice
      className="flow-choice"
      aria-label={fieldLabel(key)}
      title={title}
      options={none === undefined ? options : [{ value: "", label: none }, ...options]}
      value={textOf(values[key]) || otherwise}
      onChange={(value) => onChange(key, value || undefined)}
    />
  );
}

/**
 * Emptying the input reports undefined, not NaN. Once the caller has dropped the value, otherwise
 * stands there again: 3 for maxDepth.
 */
function NumberField({ spec, values, onChange }: FieldProps<NumberSpec>) {
  const { key, placeholder, title, otherwise } = spec;
  return (
    <Field
      className="flow-choice"
      type="number"
      min={1}
      aria-label={fieldLabel(key)}
      placeholder={placeholder}
      title={title}
      value={textOf(values[key] ?? otherwise)}
      onChange={({ target }) => onChange(key, target.value === "" ? undefined : target.valueAsNumber)}
    />
  );
}

function OneField({ spec, ...rest }: FieldProps<FieldSpec>) {
  // Hiding a field reports nothing, so its value stays in values and is there when the field comes
  // back.
  if (spec.isShown && !spec.isShown(rest.values)) return null;
  if (spec.kind === "text") return <TextField spec={spec} {...rest} />;
  if (spec.kind === "choice") return <ChoiceField spec={spec} {...rest} />;
  return <NumberField spec={spec} {...rest} />;
}

export interface FlowFieldsProps extends Omit<FieldProps<never>, "spec"> {
  rows: readonly FieldRow[];
  /** What the engine does with them, below. */
  children?: ReactNode;
}

/** The fields of one step or node. */
export const FlowFields = ({ rows, children, ...rest }: FlowFieldsProps) => (
  <div className="flow-fields">
    {rows.map((row) =>
      "key" in row ? (
        <OneField key={row.key} spec={row} {...rest} />
      ) : (
        <div key={row[0]?.key} className="acts">
          {row.map((spec) => (
            <OneField key={spec.key} spec={spec} {...rest} />
          ))}
        </div>
      ),
    )}
    {children}
  </div>
);
