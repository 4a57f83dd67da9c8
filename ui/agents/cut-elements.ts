const FENCE = /^ {0,3}(`{3,}(?=[^`\r\n]*$)|~{3,})/gm;

/** Where the next fenced code begins from a place on. */
function nextFence(text: string, from: number): RegExpExecArray | null {
  FENCE.lastIndex = from;
  return FENCE.exec(text);
}

/** Fenced code that is not closed reaches to the end. */
function endOfFence(text: string, { 0: opening, 1: marks = "", index }: RegExpExecArray): number {
  const closing = new RegExp(`^ {0,3}${marks[0]}{${marks.length},}[ \\t]*$`, "gm");
  closing.lastIndex = index + opening.length;
  return closing.test(text) ? closing.lastIndex : text.length;
}

export interface FoundElement {
  end: number;
  /** Stands in the element's place; absent to leave it as it is written. */
  replacement?: string;
}

/**
 * Replaces the elements of a text that begin with `opening`. Those inside fenced code are examples and stay. `read` gets
 * the place of an opening and tells where the element ends, or null when it is none; "stop" ends the search.
 */
export function cutElements(
  text: string,
  opening: string,
  read: (start: number) => FoundElement | "stop" | null,
): string {
  let at = text.indexOf(opening);
  if (at === -1) return text;
  let fence = nextFence(text, 0);
  let cut = "";
  let copied = 0;
  while (at !== -1) {
    if (fence && fence.index < at) {
      const end = endOfFence(text, fence);
      if (end > at) at = text.indexOf(opening, end);
      fence = nextFence(text, end);
      continue;
    }
    const found = read(at);
    if (found === "stop") break;
    if (found?.replacement !== undefined) {
      cut += text.slice(copied, at) + found.replacement;
      copied = found.end;
    }
    const from = found?.end ?? at + opening.length;
    // What looks like a fence inside the element is part of its body.
    if (fence && fence.index < from) fence = nextFence(text, from);
    at = text.indexOf(opening, from);
  }
  return cut + text.slice(copied);
}
