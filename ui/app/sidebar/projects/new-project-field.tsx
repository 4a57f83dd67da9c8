/*
 * Shows a text field with a cancel button and hands a trimmed, non-empty name to onCreate on
 * Enter. It neither clears nor closes itself; the parent does that by no longer rendering it.
 */
import { Field, IconButton, isComposingKeyEvent } from "@core";
import { X } from "lucide-react";
import { type KeyboardEvent, useState } from "react";

export interface NewProjectFieldProps {
  busy: boolean;
  onCreate: (name: string) => void;
  onCancel: () => void;
}

/** Takes the name of a new project. */
export function NewProjectField({ busy, onCreate, onCancel }: NewProjectFieldProps) {
  const [name, setName] = useState("");
  const onKeyDown = (event: KeyboardEvent) => {
    // Enter and Escape that belong to an input method's composition must neither submit nor
    // cancel.
    if (isComposingKeyEvent(event.nativeEvent)) return;
    if (event.key === "Enter" && name.trim()) onCreate(name.trim());
    if (event.key === "Escape") onCancel();
  };
  return (
    <div className="side-field">
      <Field
        autoFocus
        value={name}
        placeholder="Project name…"
        aria-label="Project name"
        aria-busy={busy || undefined}
        onChange={(event) => setName(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <IconButton icon={X} size="sm" label="Cancel" busy={busy} onClick={onCancel} />
    </div>
  );
}
