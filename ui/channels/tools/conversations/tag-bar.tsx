/*
 * Lets the user type a tag or pick a suggested one, and hands it to onTag. The typed text is its
 * only state; it neither cleans the text nor closes itself after a tag, so both are up to the
 * parent.
 */
import { Field, IconButton, isComposingKeyEvent } from "@core";
import { X } from "lucide-react";
import { type KeyboardEvent, useState } from "react";
import { CONVERSATION_CATEGORIES } from "./conversation-rules";
import { ConversationTag } from "./conversation-signs";

export interface TagBarProps {
  /** Of the conversation that gets a tag. */
  title: string;
  disabled: boolean;
  onTag: (tag: string) => void;
  onClose: () => void;
}

/**
 * Stands outside the component so that it stays the same function. React calls a ref that is new
 * on each render again, which would pull the focus back at every keystroke.
 */
const takeFocus = (field: HTMLInputElement | null) => field?.focus();

export function TagBar({ title, disabled, onTag, onClose }: TagBarProps) {
  const [text, setText] = useState("");
  const onKeyDown = (event: KeyboardEvent) => {
    // While text is being composed, Enter and Escape belong to the input method.
    if (isComposingKeyEvent(event.nativeEvent) || (event.key !== "Enter" && event.key !== "Escape")) return;
    event.preventDefault();
    event.stopPropagation();
    // Escape works even while disabled; Enter is then swallowed without adding anything.
    if (event.key === "Escape") onClose();
    else if (!disabled) onTag(text);
  };
  return (
    <section className="tag-bar" aria-label={`Add a tag to ${title}`}>
      <div className="acts">
        <Field
          ref={takeFocus}
          aria-label="Tag"
          placeholder="Type tag name..."
          value={text}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={onKeyDown}
        />
        <IconButton icon={X} label="Close" onClick={onClose} />
      </div>
      <div className="tag-choices">
        {CONVERSATION_CATEGORIES.map((tag) => (
          <button key={tag} type="button" disabled={disabled} onClick={() => onTag(tag)}>
            <ConversationTag tag={tag} />
          </button>
        ))}
      </div>
    </section>
  );
}
