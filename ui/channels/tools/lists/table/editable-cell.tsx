import { isComposingKeyEvent } from "@core";
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import type { ChannelMember } from "../../../record";
import { ListCellEditor } from "../cells";
import { isSameValue, type WrittenValue } from "../items";
import type { ListColumn } from "../record";

/** Typed bit by bit, and saved when the edit ends. Of all others each change is a whole one. */
export const DRAFT_EDIT_TYPES: readonly string[] = ["text", "number", "date", "link"];

export interface OpenCellProps {
  column: ListColumn;
  value: unknown;
  members: readonly ChannelMember[];
  onType: (typed: WrittenValue) => void;
  /** Ends the edit. Without a value nothing was changed. */
  onEnd: (change?: WrittenValue) => void;
}

/** The editor in the place of a cell. */
export function OpenCell({ column, value, members, onType, onEnd }: OpenCellProps) {
  const isDraft = DRAFT_EDIT_TYPES.includes(column.type);
  const editor = useRef<HTMLSpanElement>(null);
  const [draft, setDraft] = useState(value);
  const edit = useRef({ before: value, draft: value, isOver: false, onEnd });
  edit.current.onEnd = onEnd;
  // A single press changes what stands there now, whoever wrote it.
  if (!isDraft) Object.assign(edit.current, { before: value, draft: value });

  // Once only: a field that goes away with the focus still tells that it has lost it.
  const [end] = useState(() => (isSaved: boolean) => {
    const { before, draft: typed, isOver } = edit.current;
    if (isOver) return;
    edit.current.isOver = true;
    edit.current.onEnd(isSaved && !isSameValue(typed, before) ? { value: typed, before } : undefined);
  });
  // Scrolled away, another view is opened by the keyboard, or the page loads anew: what was typed stays.
  useEffect(() => {
    const keep = () => end(true);
    window.addEventListener("pagehide", keep);
    return () => {
      window.removeEventListener("pagehide", keep);
      keep();
    };
  }, [end]);

  const focusCell = () => editor.current?.closest<HTMLElement>("td, th")?.focus();
  const change = (next: unknown) => {
    edit.current.draft = next;
    if (isDraft) {
      onType({ value: next, before: edit.current.before });
      return setDraft(next);
    }
    end(true);
    focusCell();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const { key, shiftKey, nativeEvent } = event;
    const isEnd = key === "Escape" || (key === "Enter" && isDraft && !shiftKey);
    if (!isEnd || isComposingKeyEvent(nativeEvent)) return;
    event.preventDefault();
    event.stopPropagation();
    end(key === "Enter");
    focusCell();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears of the field in it
    <span
      ref={editor}
      className="list-editor"
      onKeyDown={onKeyDown}
      onBlur={({ currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget)) end(isDraft);
      }}
    >
      <ListCellEditor column={column} value={isDraft ? draft : value} members={members} onChange={change} autoFocus />
    </span>
  );
}
