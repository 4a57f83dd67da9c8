import { lineEnd, lineStart, type TextEdit } from "./text-edit";

export const CODE_FENCE = "```";

interface FencePair {
  /** From the start of the opening line to the end of the closing one. */
  from: number;
  to: number;
  /** What stands between the two lines. */
  innerFrom: number;
  innerTo: number;
}

function codeFencePairs(text: string): FencePair[] {
  const lines: { from: number; to: number }[] = [];
  for (let at = text.indexOf(CODE_FENCE); at >= 0; ) {
    const from = lineStart(text, at);
    const to = lineEnd(text, at);
    if (text.slice(from, at).trim() === "") lines.push({ from, to });
    at = text.indexOf(CODE_FENCE, to);
  }
  const pairs: FencePair[] = [];
  for (let index = 0; index + 1 < lines.length; index += 2) {
    const opening = lines[index]!;
    const closing = lines[index + 1]!;
    const innerFrom = opening.to + 1;
    // Fences on lines that follow each other have nothing between them.
    pairs.push({ from: opening.from, to: closing.to, innerFrom, innerTo: Math.max(innerFrom, closing.from - 1) });
  }
  return pairs;
}

export const enclosingCodeFence = ({ value, start, end }: TextEdit): FencePair | undefined =>
  codeFencePairs(value).find((pair) => pair.from <= start && end <= pair.to);

/** Puts the selection into a code block of its own, or takes the fences around it away. */
export function toggleCodeBlock(edit: TextEdit): TextEdit {
  const { value, start, end } = edit;
  const fence = enclosingCodeFence(edit);
  if (fence) {
    const inner = value.slice(fence.innerFrom, fence.innerTo);
    const within = (at: number) => fence.from + Math.max(0, Math.min(at - fence.innerFrom, inner.length));
    return {
      value: value.slice(0, fence.from) + inner + value.slice(fence.to),
      start: within(start),
      end: within(end),
    };
  }
  const before = `${start > 0 && value[start - 1] !== "\n" ? "\n" : ""}${CODE_FENCE}\n`;
  const after = `\n${CODE_FENCE}${end < value.length && value[end] !== "\n" ? "\n" : ""}`;
  return {
    value: value.slice(0, start) + before + value.slice(start, end) + after + value.slice(end),
    start: start + before.length,
    end: end + before.length,
  };
}
