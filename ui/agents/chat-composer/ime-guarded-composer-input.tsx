/*
 * Gives a text box the keys of a message box: Enter sends, Shift+Enter keeps its default, and
 * Escape goes to onEscape where there is one. A key passes the composition check first, then the
 * caller's onKeyDown, then these built-in keys. The parent holds the value and gets the caret
 * position with each change.
 */
import { isComposingKeyEvent, mergeClassNames, TextBox, useImeComposition } from "@core";
import { type ComponentProps, type KeyboardEvent, useEffect, useRef } from "react";

export interface ComposerInputProps extends Omit<ComponentProps<"textarea">, "onChange" | "onSubmit" | "ref"> {
  value: string;
  onValueChange: (value: string, caret: number) => void;
  /** Enter without Shift. */
  onSend: () => void;
  onEscape?: () => void;
  input?: { current: HTMLTextAreaElement | null };
  /** False for a box that comes back by itself. */
  takesFocus?: boolean;
}

/** A message box. Keys that build a character neither send nor run anything. */
export function ImeGuardedComposerInput(props: ComposerInputProps) {
  const { value, onValueChange, onSend, onEscape, input, onKeyDown, className, takesFocus = true, ...rest } = props;
  const { composingRef, handlers } = useImeComposition();
  const own = useRef<HTMLTextAreaElement>(null);

  // Runs on mount and again when takesFocus turns true. The caret goes behind the text that is
  // already there, so a draft of 5 characters gets the selection 5 to 5.
  useEffect(() => {
    if (!takesFocus) return;
    const box = own.current;
    box?.focus({ preventScroll: true });
    box?.setSelectionRange(box.value.length, box.value.length);
  }, [takesFocus]);

  const press = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (isComposingKeyEvent(event.nativeEvent, composingRef)) {
      // An Enter pressed during composition must not add a line break either; other composing keys
      // keep their default.
      if (event.key === "Enter") event.preventDefault();
      return;
    }
    onKeyDown?.(event);
    // A caller that has used the key itself calls preventDefault, and nothing is sent.
    if (event.defaultPrevented) return;
    if (event.key === "Enter" && !event.shiftKey) {
      event.preventDefault();
      onSend();
    } else if (event.key === "Escape" && onEscape) {
      event.preventDefault();
      onEscape();
    }
  };

  return (
    <TextBox
      ref={(box) => {
        own.current = box;
        if (input) input.current = box;
      }}
      rows={1}
      className={mergeClassNames(className)}
      value={value}
      onChange={({ currentTarget }) => onValueChange(currentTarget.value, currentTarget.selectionStart)}
      onKeyDown={press}
      {...handlers}
      {...rest}
    />
  );
}
