import { enclosingCodeFence, toggleCodeBlock } from "./code-block";
import { INLINE_MARKS, type InlineKind, isMarked, toggleInlineMark } from "./inline-marks";
import { hasLinePrefix, type LineKind, toggleLinePrefix } from "./line-prefixes";
import type { TextEdit } from "./text-edit";

/** What can be done to a text without asking for more. */
export type TextFormat = InlineKind | LineKind | "codeblock";
export type FormatKind = TextFormat | "link";

const isInline = (kind: TextFormat): kind is InlineKind => kind in INLINE_MARKS;

export function applyFormat(edit: TextEdit, kind: TextFormat): TextEdit {
  if (kind === "codeblock") return toggleCodeBlock(edit);
  return isInline(kind) ? toggleInlineMark(edit, kind) : toggleLinePrefix(edit, kind);
}

const TEXT_FORMATS: readonly TextFormat[] = [
  "bold",
  "italic",
  "strike",
  "code",
  "bullet",
  "ordered",
  "quote",
  "codeblock",
];

function isActive(edit: TextEdit, kind: TextFormat): boolean {
  if (kind === "codeblock") return enclosingCodeFence(edit) !== undefined;
  return isInline(kind) ? isMarked(edit, kind) : hasLinePrefix(edit, kind);
}

/** The formats that the selection has. */
export const activeFormats = (edit: TextEdit): ReadonlySet<FormatKind> =>
  new Set(TEXT_FORMATS.filter((kind) => isActive(edit, kind)));
