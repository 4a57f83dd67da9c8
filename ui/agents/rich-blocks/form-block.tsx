import { Button, Field, Labelled, Select, writeOn } from "@core";
import { type FormEvent, useMemo, useState } from "react";
import { type BlockAction, wasSent } from "./block-action";
import type { BlockElement, RichBlock } from "./parse-rich-blocks";

export interface FormField {
  name: string;
  label: string;
  initial: string;
  placeholder?: string;
  /** Present for a choice. */
  options?: { value: string; label: string }[];
}

function formFields(elements: readonly BlockElement[]): FormField[] {
  const fields: FormField[] = [];
  let choice: FormField | null = null;
  for (const { type, attributes } of elements) {
    const { name = attributes.label ?? `field_${fields.length}`, label, placeholder, value } = attributes;
    if (type === "input") {
      choice = null;
      fields.push({ name, label: label ?? name, initial: value ?? "", placeholder });
    } else if (type === "select") {
      choice = { name, label: label ?? name, initial: "", options: [] };
      fields.push(choice);
    } else if (type === "option" && choice) {
      const chosen = value ?? label ?? "";
      if (!choice.options?.some((option) => option.value === chosen)) {
        choice.options?.push({ value: chosen, label: label ?? chosen });
      }
      choice.initial ||= chosen;
    }
  }
  return fields;
}

export interface FormBlockProps {
  block: RichBlock;
  onAction?: BlockAction;
}

export function FormBlock({ block, onAction }: FormBlockProps) {
  const { id, attributes, elements } = block;
  const fields = useMemo(() => formFields(elements), [elements]);
  const [entered, setEntered] = useState<ReadonlyMap<string, string>>(new Map());
  const [submitted, setSubmitted] = useState(false);
  if (fields.length === 0) return null;
  // Where nobody hears of it, it must not look as if it had been sent.
  const isClosed = submitted || !onAction;

  /** Fields of the same name share one value. */
  const initial = new Map(fields.toReversed().map((field) => [field.name, field.initial]));
  const currentValue = (name: string) => entered.get(name) ?? initial.get(name) ?? "";
  const enter = (name: string, value: string) => setEntered((known) => new Map(known).set(name, value));

  const submit = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    if (isClosed) return;
    writeOn(event.currentTarget);
    setSubmitted(true);
    const values = Object.fromEntries(fields.map(({ name }) => [name, currentValue(name)]));
    if (!(await wasSent(onAction("submit", { _blockId: attributes.id || id, ...values })))) setSubmitted(false);
  };

  return (
    <form className="block block-form" onSubmit={submit}>
      {attributes.title && <div className="block-title">{attributes.title}</div>}
      {fields.map(({ name, label, placeholder, options }, index) => (
        <Labelled key={index} label={label}>
          {options ? (
            <Select
              options={options}
              value={currentValue(name)}
              disabled={isClosed}
              onChange={(value) => enter(name, value)}
            />
          ) : (
            <Field
              value={currentValue(name)}
              placeholder={placeholder}
              // No agent gets more of it.
              maxLength={2000}
              disabled={isClosed}
              onChange={(event) => enter(name, event.target.value)}
            />
          )}
        </Labelled>
      ))}
      <Button type="submit" disabled={isClosed}>
        {submitted ? "Submitted ✓" : attributes.submitLabel || attributes["submit-label"] || "Submit"}
      </Button>
    </form>
  );
}
