/*
 * Draws one question of a form for the person who fills it in and hands each new answer to
 * onAnswer. The type decides the shape of the answer: a boolean for a checkbox, a number or "" for
 * a number, an array of values for several choices, a file's name for a file, and text for the
 * rest. Answers come back in as unknown, so the controls check their shape before showing them.
 */
import { Checkbox, Field, FieldNote, Labelled, Select, TextArea, TextParts } from "@core";
import type { ChangeEvent } from "react";
import type { CrewlineFormField } from "../../../crewline";

export interface FormFieldInputProps {
  field: CrewlineFormField;
  answer: unknown;
  error: string | undefined;
  onAnswer: (answer: unknown) => void;
}

/**
 * Anything but text or a number becomes "", which keeps an input controlled while its answer is
 * still undefined. The number 0 gives "0", not an empty input.
 */
const textOf = (answer: unknown) => (typeof answer === "string" || typeof answer === "number" ? String(answer) : "");

/** One question of a form, with its name and why its answer does not do. */
export function FormFieldInput(props: FormFieldInputProps) {
  const { field, answer, error, onAnswer } = props;
  const { type, label, description, required } = field;
  // A checkbox carries its own label, so it goes without Labelled and has to place its error
  // itself. Nothing but true counts as ticked.
  if (type === "checkbox") {
    return (
      <div>
        <Checkbox checked={answer === true} onChange={onAnswer} aria-invalid={Boolean(error)}>
          {required ? `${label} *` : label}
        </Checkbox>
        {error && <FieldNote error>{error}</FieldNote>}
      </div>
    );
  }
  return (
    <Labelled label={required ? `${label} *` : label} error={error}>
      {description && (
        <p className="form-about">
          <TextParts text={description} />
        </p>
      )}
      <Control {...props} />
    </Labelled>
  );
}

function Control({ field, answer, onAnswer }: FormFieldInputProps) {
  const { type, placeholder, options = [] } = field;
  const typed = {
    value: textOf(answer),
    placeholder,
    onChange: (event: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) => onAnswer(event.target.value),
  };
  switch (type) {
    case "paragraph":
      return <TextArea rows={3} {...typed} />;
    case "date":
      return <Field type="date" {...typed} />;
    // The own onChange has to follow the spread, or the shared one would win and answer with text.
    // An emptied input answers "", as Number("") would give a 0 that nobody typed.
    case "number":
      return (
        <Field
          type="number"
          step="any"
          {...typed}
          onChange={({ target }) => onAnswer(target.value === "" ? "" : Number(target.value))}
        />
      );
    // The empty value comes first, so an unanswered question shows the placeholder instead of the
    // first real option, and a choice can be taken back.
    case "select":
      return (
        <Select
          options={[
            { value: "", label: placeholder || "Select…" },
            ...options.map(({ value, label }) => ({ value, label })),
          ]}
          value={textOf(answer)}
          onChange={onAnswer}
        />
      );
    case "multi_select":
      return <Ticks options={options} answer={answer} onAnswer={onAnswer} />;
    // A browser lets no script fill a file input, so a name answered earlier can be shown only in
    // the note below it.
    case "file":
      return (
        <>
          <Field type="file" onChange={({ target }) => onAnswer(target.files?.[0]?.name ?? "")} />
          <FieldNote>{answer ? `Selected: ${textOf(answer)}` : "Filename only — no upload in this version."}</FieldNote>
        </>
      );
    default:
      return <Field {...typed} />;
  }
}

/** Any of the options, in the order in which they were ticked. */
function Ticks({
  options,
  answer,
  onAnswer,
}: Pick<FormFieldInputProps, "answer" | "onAnswer"> & { options: NonNullable<CrewlineFormField["options"]> }) {
  // An answer that is no array counts as nothing ticked. Each change builds a new array and leaves
  // the old one as it was.
  const ticked: unknown[] = Array.isArray(answer) ? answer : [];
  return (
    <div className="form-ticks">
      {options.map(({ id, label, value }) => (
        <Checkbox
          key={id}
          checked={ticked.includes(value)}
          onChange={(isOn) => onAnswer(isOn ? [...ticked, value] : ticked.filter((other) => other !== value))}
        >
          {label}
        </Checkbox>
      ))}
    </div>
  );
}
