/*
 * Edits the note of one saved item and keeps unsaved typing as a draft under a key with the item's
 * id. Typing updates the field and the draft together; saving sends the trimmed text through
 * onNote and drops the draft only after success.
 */
import { Button, Labelled, mergeClassNames, SAVED_ITEM_NOTE_MAX, TextArea, useKeptText, useLatest } from "@core";
import { type KeyboardEvent, useState } from "react";

/** Room to go over the limit, so that a pasted text can be shortened rather than be cut. */
const TYPING_MAX = 1200;

export interface LaterNoteProps {
  itemId: string;
  note: string | null;
  /** Rejects when the note could not be saved. */
  onNote: (note: string | null) => Promise<void>;
}

export function LaterNote({ itemId, note, onNote }: LaterNoteProps) {
  const [written, keepWritten] = useKeptText(`note:${itemId}`);
  // Read only on mount: an unsaved draft wins over the stored note, and a later change of the
  // props does not reach the field.
  const [text, setText] = useState(written || (note ?? ""));
  const latest = useLatest(text);
  const [isSaving, setSaving] = useState(false);
  const typed = text.trim();
  // Counts the trimmed text, so 1001 letters against a limit of 1000 leave -1 and block saving.
  const left = SAVED_ITEM_NOTE_MAX - typed.length;
  const canSave = typed !== (note ?? "").trim() && left >= 0 && !isSaving;

  const save = async () => {
    // The keyboard shortcut gets here without passing the button's disabled state, so the check is
    // needed again.
    if (!canSave) return;
    setSaving(true);
    // The page says what went wrong; the text stays for another try.
    const isSaved = await onNote(typed || null).then(
      () => true,
      () => false,
    );
    // If more was typed while the request ran, latest differs from the text that was sent, and the
    // draft must stay.
    if (isSaved && latest.current === text) keepWritten("");
    setSaving(false);
  };
  const write = (next: string) => {
    setText(next);
    keepWritten(next.trim() === (note ?? "").trim() ? "" : next);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Enter during composition confirms a word in an input method, so it must not save.
    if (event.key !== "Enter" || !(event.ctrlKey || event.metaKey) || event.nativeEvent.isComposing) return;
    event.preventDefault();
    void save();
  };

  return (
    <div className="later-note">
      <Labelled label="Note">
        <TextArea
          rows={3}
          maxLength={TYPING_MAX}
          placeholder="Add a note for yourself or the agent"
          value={text}
          onChange={(event) => write(event.target.value)}
          onKeyDown={onKeyDown}
        />
      </Labelled>
      <div className="acts">
        <span className={mergeClassNames("meta grow", left < 0 && "tone-danger")}>{left} characters left</span>
        <Button disabled={!canSave && !isSaving} busy={isSaving} busyLabel="Saving..." onClick={() => void save()}>
          Save note
        </Button>
      </div>
    </div>
  );
}
