/*
 * A controlled text box: the text lives with the parent, and this code decides only when the caret
 * moves in and which keys save or cancel.
 */
import { isComposingKeyEvent, TextBox } from "@core";
import { type KeyboardEvent, useEffect, useRef } from "react";

const MOST_ROWS = 8;

export interface MessageEditBoxProps {
  value: string;
  takesFocus: boolean;
  onChange: (text: string) => void;
  onSave: () => void;
  onCancel: () => void;
}

/** The text of a message while its author changes it. */
export function MessageEditBox({ value, takesFocus, onChange, onSave, onCancel }: MessageEditBoxProps) {
  const box = useRef<HTMLTextAreaElement>(null);
  // Runs again when `takesFocus` turns true later, and puts the caret after the last character.
  useEffect(() => {
    if (!takesFocus) return;
    const element = box.current;
    element?.focus();
    element?.setSelectionRange(element.value.length, element.value.length);
  }, [takesFocus]);

  const onKeyDown = (event: KeyboardEvent) => {
    // Enter that only confirms an input method's candidate must not save.
    if (isComposingKeyEvent(event.nativeEvent)) return;
    // Shift+Enter matches neither action, so the browser still breaks the line.
    const action = event.key === "Enter" && !event.shiftKey ? onSave : event.key === "Escape" ? onCancel : null;
    if (!action) return;
    event.preventDefault();
    event.stopPropagation();
    action();
  };
  return (
    <TextBox
      ref={box}
      className="field edit-box"
      aria-label="Edit message"
      rows={Math.min(value.split("\n").length, MOST_ROWS)}
      value={value}
      onChange={(event) => onChange(event.target.value)}
      onKeyDown={onKeyDown}
    />
  );
}
