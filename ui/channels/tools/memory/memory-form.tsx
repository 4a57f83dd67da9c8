/*
 * Shows the form in which one memory entry is written or edited, and leaves its text to an editor
 * that is given the keeper, the stored entry and the draft. What is typed goes through onChange
 * into that editor and comes back as the text that the fields show. Submitting saves through the
 * editor, and the stored entry that comes back replaces the old one before the parent is told.
 * Cancelling discards the draft first and then tells the parent.
 */
import { Button, Field, FieldNote, Select, Slider, TextArea } from "@core";
import { type FormEvent, useState } from "react";
import { useSavedText } from "../frame";
import { memoryDraft, type OpenMemory } from "./memory-draft";
import { MEMORY_CATEGORIES, type MemoryText, memoryKeeper } from "./memory-entry";

export const CATEGORY_OPTIONS = MEMORY_CATEGORIES.map(({ key, emoji, label }) => ({
  value: key,
  label: `${emoji} ${label}`,
}));

export interface MemoryFormProps {
  slug: string;
  open: OpenMemory;
  /** Told whether all that was written is stored: something may have been typed meanwhile. */
  onSaved: (isWhole: boolean) => void;
  onCancel: () => void;
}

/**
 * Takes the first match in document order: the key field of a new entry, or the textarea of a
 * known one, whose key field is disabled. It stands outside the component so that the ref stays
 * the same function; one made anew in each render would be called again and pull the focus back
 * while somebody types.
 */
const focusFirst = (form: HTMLFormElement | null) =>
  form?.querySelector<HTMLElement>("input:enabled:not([type=range]), textarea")?.focus();

export function MemoryForm({ slug, open, onSaved, onCancel }: MemoryFormProps) {
  // An entry that is there already keeps its category and key.
  const isKnown = open.id !== null;
  const [stored, setStored] = useState(open.entry);
  const editor = useSavedText({ keeper: memoryKeeper(slug), stored, draft: memoryDraft(slug, open) });
  // As long as the editor gives no text of its own, the fields show the stored entry.
  const { text = stored, saving } = editor;
  // The part is merged over the whole current text, so a new importance leaves key and content as
  // they are.
  const onChange = (part: Partial<MemoryText>) => editor.change({ ...text, ...part });
  const trouble =
    editor.clashAt === null
      ? editor.error
      : "Somebody has changed this entry meanwhile. Both versions stand here: keep what is right and save again.";
  const submit = (event: FormEvent) => {
    event.preventDefault();
    editor.save((saved) => {
      setStored(saved.stored);
      onSaved(editor.isWhole());
    });
  };
  // An entry of a category that the menu doesn't hold keeps it.
  const options = CATEGORY_OPTIONS.some(({ value }) => value === text.category)
    ? CATEGORY_OPTIONS
    : [...CATEGORY_OPTIONS, { value: text.category, label: text.category }];
  return (
    <form className="memory-form" ref={focusFirst} onSubmit={submit} aria-label={isKnown ? "Edit entry" : "New entry"}>
      <span className="acts">
        <Select
          fit
          aria-label="Category"
          options={options}
          value={text.category}
          disabled={isKnown}
          onChange={(category) => onChange({ category })}
        />
        <Field
          mono
          aria-label="Key"
          placeholder="unique-key"
          value={text.key}
          disabled={isKnown}
          onChange={(event) => onChange({ key: event.target.value })}
        />
      </span>
      <Slider
        label="Importance:"
        min={1}
        max={10}
        value={text.importance}
        onChange={(importance) => onChange({ importance })}
      />
      <TextArea
        aria-label="Content"
        placeholder="Memory content (markdown supported)..."
        rows={3}
        value={text.content}
        onChange={(event) => onChange({ content: event.target.value })}
      />
      {trouble && <FieldNote error>{trouble}</FieldNote>}
      <span className="acts">
        <Button
          onClick={() => {
            editor.discard();
            onCancel();
          }}
        >
          Cancel
        </Button>
        <Button kind="primary" type="submit" busy={saving} disabled={!text.key.trim() || !text.content.trim()}>
          Save
        </Button>
      </span>
    </form>
  );
}
