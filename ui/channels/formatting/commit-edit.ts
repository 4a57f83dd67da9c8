import { typeText } from "@core";
import type { TextEdit } from "./text-edit";

/** Whether a place lies within one character, such as an emoji, that the text holds in two halves. */
const splitsCharacter = (text: string, at: number) =>
  /^[\ud800-\udbff][\udc00-\udfff]/.test(text.slice(at - 1, at + 1));

/** What has to be replaced to make one text of another. */
export function changedStretch(before: string, after: string): { from: number; to: number; text: string } {
  const shorter = Math.min(before.length, after.length);
  let from = 0;
  while (from < shorter && before[from] === after[from]) from++;
  if (from > 0 && (splitsCharacter(before, from) || splitsCharacter(after, from))) from--;
  let same = 0;
  while (same < shorter - from && before[before.length - 1 - same] === after[after.length - 1 - same]) same++;
  if (same > 0 && (splitsCharacter(before, before.length - same) || splitsCharacter(after, after.length - same)))
    same--;
  return { from, to: before.length - same, text: after.slice(from, after.length - same) };
}

/** Edits as if the user had typed, so that the box can undo it and its change handling runs. */
function type(text: string, replaces: boolean): void {
  try {
    if (text) typeText(text);
    else if (replaces) document.execCommand("delete");
  } catch {
    // The caller sees that the text is as it was.
  }
}

/**
 * Brings an edit into a text box. `setText` is for a box that cannot be typed into; it has changed the box by the time
 * that it returns.
 */
export function commitEdit(box: HTMLTextAreaElement, edit: TextEdit, setText: (edit: TextEdit) => void): void {
  const focused = document.activeElement;
  const { from, to, text } = changedStretch(box.value, edit.value);
  box.focus();
  box.setSelectionRange(from, to);
  type(text, to > from);
  if (box.value !== edit.value) setText(edit);
  const select = () => {
    // What has been typed since then has moved the caret on.
    if (box.value === edit.value) box.setSelectionRange(edit.start, edit.end);
  };
  select();
  requestAnimationFrame(select);
  if (focused instanceof HTMLElement && focused !== box && focused.closest('[role="toolbar"]')) focused.focus();
}
