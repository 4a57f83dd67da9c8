/** Where a definition or raw markup may change how text far from it is read. */
const FAR_REACHING = /^[ \t>*+\-\d.)]*(?:\[[^\]]{1,999}\]:|<[a-z/!?])/im;
const FENCE = /^ {0,3}(`{3,}(?=[^`]*$)|~{3,})/;
const LIST_ITEM = /^( {0,3}(?:[-*+]|\d{1,9}[.)]))(?:([ \t]+)|$)/;
const MIN_CHUNK = 400;

/**
 * Cuts Markdown between paragraphs into pieces that read the same alone as together. Text that is added at the end
 * changes the last piece only, so that a long reply is not read again with every word.
 */
export function markdownChunks(text: string): string[] {
  if (text.length < MIN_CHUNK || FAR_REACHING.test(text)) return [text];
  const chunks: string[] = [];
  let start = 0;
  let at = 0;
  let afterBlank = false;
  let openFence: string | null = null;
  /** How far a line must be set in to belong to the open list; 0 outside lists. */
  let listIndent = 0;

  while (at < text.length) {
    const lineEnd = text.indexOf("\n", at);
    const next = lineEnd === -1 ? text.length : lineEnd + 1;
    const line = text.slice(at, next).trimEnd();
    const setIn = line.search(/[^ \t]/);

    if (openFence) {
      if (isClosing(line, openFence)) openFence = null;
    } else {
      const item = LIST_ITEM.exec(line);
      if (afterBlank && setIn === 0 && !(item && listIndent)) {
        listIndent = 0;
        if (at - start >= MIN_CHUNK) {
          chunks.push(text.slice(start, at));
          start = at;
        }
      }
      if (setIn < listIndent || listIndent === 0) {
        if (item) listIndent = contentIndent(item);
        openFence = FENCE.exec(line)?.[1] ?? null;
      }
    }
    afterBlank = line === "";
    at = next;
  }
  return [...chunks, text.slice(start)];
}

/** What is set in by more than four blanks is code inside the item. */
function contentIndent([, marker = "", gap = ""]: RegExpExecArray): number {
  return marker.length + (gap.length > 4 ? 1 : gap.length || 1);
}

const isClosing = (line: string, opening: string): boolean => {
  const marks = /^ {0,3}(`{3,}|~{3,})$/.exec(line)?.[1];
  return marks !== undefined && marks[0] === opening[0] && marks.length >= opening.length;
};
