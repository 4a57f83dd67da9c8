import { lineEnd, lineStart, type TextEdit } from "./text-edit";

export const LINE_PREFIX_PATTERNS = { bullet: /^[-*+] /, ordered: /^\d+\. /, quote: /^> ?/ } as const;
export type LineKind = keyof typeof LINE_PREFIX_PATTERNS;

const LIST_PREFIX = /^(?:[-*+]|\d+\.) /;

/** The whole lines that a selection touches. A line break at its very end belongs to the line before. */
function lineBlock({ value, start, end }: TextEdit): { from: number; to: number; lines: string[] } {
  const last = end > start && value[end - 1] === "\n" ? end - 1 : end;
  const from = lineStart(value, start);
  const to = lineEnd(value, last);
  return { from, to, lines: value.slice(from, to).split("\n") };
}

/** Among several lines the blank ones are left alone. */
const counts = (line: string, lines: readonly string[]) => lines.length === 1 || line.trim() !== "";

const allHavePrefix = (lines: readonly string[], kind: LineKind) => {
  const counted = lines.filter((line) => counts(line, lines));
  return counted.length > 0 && counted.every((line) => LINE_PREFIX_PATTERNS[kind].test(line));
};

export const hasLinePrefix = (edit: TextEdit, kind: LineKind): boolean => allHavePrefix(lineBlock(edit).lines, kind);

/** Makes the selected lines a list or a quote, or plain lines again. */
export function toggleLinePrefix(edit: TextEdit, kind: LineKind): TextEdit {
  const { from, to, lines } = lineBlock(edit);
  const pattern = LINE_PREFIX_PATTERNS[kind];
  const remove = allHavePrefix(lines, kind);
  let number = 0;
  const changed = lines.map((line) => {
    if (!counts(line, lines)) return line;
    if (remove) return line.replace(pattern, "");
    if (kind === "quote") return pattern.test(line) ? line : `> ${line}`;
    return (kind === "bullet" ? "- " : `${++number}. `) + line.replace(LIST_PREFIX, "");
  });
  const block = changed.join("\n");
  const start = Math.max(from, edit.start + changed[0]!.length - lines[0]!.length);
  return {
    value: edit.value.slice(0, from) + block + edit.value.slice(to),
    start,
    end: Math.max(start, edit.end + block.length - (to - from)),
  };
}
