import { FENCE, isClosing } from "./cost/code-lines";

/** A line that matters here says so in its first letters. */
const LOOKED_AT = 200;

/** Where the code ends in whose middle a place lies, or the place itself. */
export function endOfOpenCode(text: string, place: number): number {
  let opening: string | undefined;
  for (let start = 0; start < text.length; ) {
    if (!opening && start >= place) return place;
    const end = text.indexOf("\n", start) + 1 || text.length;
    // In a list it is set in.
    const line = text.slice(start, Math.min(end, start + LOOKED_AT)).trim();
    if (!opening) opening = FENCE.exec(line)?.[1];
    else if (isClosing(line, opening)) {
      if (end > place) return end;
      opening = undefined;
    }
    start = end;
  }
  return opening ? text.length : place;
}
