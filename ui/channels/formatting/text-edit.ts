/** A text with its selection, which may be empty: the caret. */
export interface TextEdit {
  value: string;
  start: number;
  end: number;
}

/** Puts a text in place of a stretch, with the caret after it. */
export function replaceRange({ value }: TextEdit, from: number, to: number, text: string): TextEdit {
  const caret = from + text.length;
  return { value: value.slice(0, from) + text + value.slice(to), start: caret, end: caret };
}

export const replaceSelection = (edit: TextEdit, text: string): TextEdit =>
  replaceRange(edit, Math.min(edit.start, edit.end), Math.max(edit.start, edit.end), text);

export const lineStart = (text: string, at: number): number => (at > 0 ? text.lastIndexOf("\n", at - 1) + 1 : 0);

export function lineEnd(text: string, at: number): number {
  const end = text.indexOf("\n", at);
  return end < 0 ? text.length : end;
}
