import { lineEnd, lineStart, type TextEdit } from "./text-edit";

export const INLINE_MARKS = { bold: "**", italic: "_", strike: "~~", code: "`" } as const;
export type InlineKind = keyof typeof INLINE_MARKS;

const isWordCharacter = (character: string | undefined) => character !== undefined && /[\p{L}\p{N}]/u.test(character);

/** The underscores of `a_name` are part of it. */
const isInsideWord = (text: string, at: number, marker: string) =>
  marker === "_" && isWordCharacter(text[at - 1]) && isWordCharacter(text[at + 1]);

/** The two markers around the selection, as the places where they begin. */
function enclosingMarkPair({ value, start, end }: TextEdit, marker: string): [number, number] | null {
  if (value.slice(start, end).includes("\n")) return null;
  const { length } = marker;
  const from = lineStart(value, start);
  const to = lineEnd(value, end);
  if (start - length >= from && value.startsWith(marker, start - length) && value.startsWith(marker, end)) {
    return [start - length, end];
  }
  let opening = -1;
  for (let at = value.indexOf(marker, from); at >= 0 && at + length <= to; at = value.indexOf(marker, at + length)) {
    if (isInsideWord(value, at, marker)) continue;
    if (opening < 0) {
      opening = at;
      continue;
    }
    if (opening + length <= start && end <= at) return [opening, at];
    opening = -1;
  }
  return null;
}

function isWrappedSelection({ value, start, end }: TextEdit, marker: string): boolean {
  const selected = value.slice(start, end);
  return selected.length >= 2 * marker.length && selected.startsWith(marker) && selected.endsWith(marker);
}

export const isMarked = (edit: TextEdit, kind: InlineKind): boolean =>
  isWrappedSelection(edit, INLINE_MARKS[kind]) || enclosingMarkPair(edit, INLINE_MARKS[kind]) !== null;

/** Takes the markers around the selection away, or puts them there. */
export function toggleInlineMark(edit: TextEdit, kind: InlineKind): TextEdit {
  const { value, start, end } = edit;
  const marker = INLINE_MARKS[kind];
  const { length } = marker;

  const pair = enclosingMarkPair(edit, marker);
  if (pair) {
    const [opening, closing] = pair;
    const inner = value.slice(opening + length, closing);
    return {
      value: value.slice(0, opening) + inner + value.slice(closing + length),
      start: start - length,
      end: end - length,
    };
  }
  const selected = value.slice(start, end);
  if (isWrappedSelection(edit, marker)) {
    const inner = selected.slice(length, -length);
    return { value: value.slice(0, start) + inner + value.slice(end), start, end: start + inner.length };
  }
  // Markers next to white space would stay markers on the screen.
  const words = selected.trim();
  const from = words ? start + selected.length - selected.trimStart().length : start;
  const to = from + words.length;
  return {
    value: value.slice(0, from) + marker + words + marker + value.slice(to),
    start: from + length,
    end: to + length,
  };
}
