import { FENCE } from "./link-definitions";

/** A line that matters here says so in its first letters. */
const LOOKED_AT = 200;

/** Where the code ends in whose middle a place lies, or the place itself. */
export function endOfOpenCode(text: string, place: number): number {
  let fence = "";
  for (let start = 0; start < text.length; ) {
    if (!fence && start >= place) return place;
    const end = text.indexOf("\n", start) + 1 || text.length;
    const [, mark = ""] = FENCE.exec(text.slice(start, Math.min(end, start + LOOKED_AT))) ?? [];
    if (!fence) fence = mark;
    else if (mark.startsWith(fence)) {
      if (end > place) return end;
      fence = "";
    }
    start = end;
  }
  return fence ? text.length : place;
}
