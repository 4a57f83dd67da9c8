/*
 * Draws a form that an agent wrote into its message and reports the entered values through
 * onAction. formFields turns the flat element list into fields, whose initial values seed texts
 * kept under a key of message and source, so entries outlast an unmount. On submit the values are
 * copied into sent, which locks the form and takes over as the source of what is shown. A
 * successful answer clears the kept texts; a failed one drops the copy, so the form opens again
 * with the entries intact.
 */
import { Button, cutText, Field, Labelled, Select, useKeptTexts, writeOn } from "@core";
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

/**
 * An option names no select of its own: it goes to the nearest select before it. An input ends
 * that select, so an option after an input, or before the first select, is dropped.
 */
function formFields(elements: readonly BlockElement[]): FormField[] {
  const fields: FormField[] = [];
  let choice: FormField | null = null;
  for (const { type, attributes } of elements) {
    // A field with neither name nor label is named by its position: as the third field it becomes
    // field_2.
    const { name = attributes.label ?? `field_${fields.length}`, label, placeholder, value } = attributes;
    if (type === "input") {
      choice = null;
      fields.push({ name, label: label ?? name, initial: value ?? "", placeholder });
    } else if (type === "select") {
      choice = { name, label: label ?? name, initial: "", options: [] };
      fields.push(choice);
    } else if (type === "option" && choice) {
      const chosen = value ?? label ?? "";
      // Of two options with the same value the first one stays, with its label.
      if (!choice.options?.some((option) => option.value === chosen)) {
        choice.options?.push({ value: chosen, label: label ?? chosen });
      }
      // The first option with a non-empty value becomes the choice's starting value, so a select
      // shows and sends something before the user touches it.
      choice.initial ||= chosen;
    }
  }
  return fields;
}

export interface FormBlockProps {
  block: RichBlock;
  /** Of the message that it stands in: what was entered is there again after a look elsewhere. */
  messageId?: string;
  onAction?: BlockAction;
}

/** The same message counts its blocks differently while it is being written. */
const BEGINNING = 500;

export function FormBlock({ block, messageId = "", onAction }: FormBlockProps) {
  const { id, attributes, elements, source = id } = block;
  const fields = useMemo(() => formFields(elements), [elements]);
  /** Fields of the same name share one value. */
  const initial: Record<string, string> = useMemo(
    () => Object.fromEntries(fields.toReversed().map((field) => [field.name, field.initial])),
    [fields],
  );
  // The initial values are built from the reversed fields because the last entry of a name wins
  // there: of two fields with one name, the first gives the starting value.
  const entered = useKeptTexts(`form ${messageId} ${cutText(source, BEGINNING)}`, initial);
  const [sent, setSent] = useState<Record<string, string> | null>(null);
  // Stands after the hooks, since React needs them called in the same order on every render.
  if (fields.length === 0) return null;
  // Where nobody hears of it, it must not look as if it had been sent.
  const isClosed = sent !== null || !onAction;
  // Once sent is set it comes first, so clearing the kept texts after a success does not empty the
  // fields on screen.
  const textOf = (name: string) => (sent ?? entered.fields)[name] ?? "";

  const submit = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    if (isClosed) return;
    writeOn(event.currentTarget);
    const values = Object.fromEntries(fields.map(({ name }) => [name, textOf(name)]));
    // Set before the answer is awaited, so a second submit meets a closed form.
    setSent(values);
    if (await wasSent(onAction("submit", { _blockId: attributes.id || id, ...values }))) entered.clear();
    else setSent(null);
  };

  return (
    <form className="block block-form" onSubmit={submit}>
      {attributes.title && <div className="block-title">{attributes.title}</div>}
      {fields.map(({ name, label, placeholder, options }, index) => (
        <Labelled key={index} label={label}>
          {options ? (
            <Select
              options={options}
              value={textOf(name)}
              disabled={isClosed}
              onChange={(value) => entered.change({ [name]: value })}
            />
          ) : (
            <Field
              value={textOf(name)}
              placeholder={placeholder}
              // No agent gets more of it.
              maxLength={2000}
              disabled={isClosed}
              onChange={(event) => entered.change({ [name]: event.target.value })}
            />
          )}
        </Labelled>
      ))}
      <Button type="submit" disabled={isClosed}>
        {sent ? "Submitted ✓" : attributes.submitLabel || attributes["submit-label"] || "Submit"}
      </Button>
    </form>
  );
}
