/*
 * Editors for a single value of a task, in place of its text. Both call onSave only for a value
 * that differs from the one given, and onEnd to be closed, whether or not anything was saved.
 */
import { Field, isComposingKeyEvent, Select, type SelectProps } from "@core";
import { useRef, useState } from "react";

interface EditorProps {
  label: string;
  value: string;
  onSave: (value: string) => void;
  onEnd: () => void;
}

/** Saves when it is left; Escape leaves it as it was. */
export function TitleEditor({ label, value, onSave, onEnd }: EditorProps) {
  const [text, setText] = useState(value);
  // A ref, since blur() runs leave at once, before a new state could be seen there.
  const isGivenUp = useRef(false);
  const leave = () => {
    const title = text.trim();
    if (!isGivenUp.current && title && title !== value) onSave(title);
    onEnd();
  };
  return (
    <Field
      autoFocus
      aria-label={label}
      value={text}
      onChange={(event) => setText(event.target.value)}
      onBlur={leave}
      onKeyDown={(event) => {
        // Enter during composition belongs to the input method and must not end the editing.
        if (isComposingKeyEvent(event.nativeEvent) || !["Enter", "Escape"].includes(event.key)) return;
        event.preventDefault();
        event.stopPropagation();
        isGivenUp.current = event.key === "Escape";
        // Both keys end by way of blur, so leave is the one place that saves.
        event.currentTarget.blur();
      }}
    />
  );
}

/** One of several values, saved when it is chosen. */
export const ChoiceEditor = ({
  label,
  value,
  onSave,
  onEnd,
  ...choice
}: EditorProps & Pick<SelectProps<string>, "options" | "placeholder">) => (
  <Select
    autoFocus
    aria-label={label}
    value={value}
    onChange={(chosen) => {
      if (chosen !== value) onSave(chosen);
      onEnd();
    }}
    onBlur={onEnd}
    onKeyDown={(event) => {
      if (event.key !== "Escape") return;
      // Keeps Escape from also reaching key handlers further out.
      event.stopPropagation();
      onEnd();
    }}
    {...choice}
  />
);
