/** From the first character to the one after the last. */
export type TextRange = readonly [start: number, end: number];

/**
 * Captures the run of marks and the rest of the line; four leading spaces are too many for a
 * fence.
 */
const FENCE = /^ {0,3}(`{3,}|~{3,})(.*)$/;

function fencedBlocks(text: string): TextRange[] {
  const blocks: TextRange[] = [];
  let open: { start: number; marker: string } | null = null;
  let at = 0;
  for (const line of text.split("\n")) {
    const end = at + line.length;
    const [, marker = "", rest = ""] = FENCE.exec(line) ?? [];
    if (marker && !open) {
      // Three backticks are closed by three or more backticks, not by tildes, and not by a line
      // with text after the marks.
      open = { start: at, marker };
    } else if (open && marker.startsWith(open.marker) && /^[ \t]*$/.test(rest)) {
      blocks.push([open.start, end]);
      open = null;
    }
    // The extra one is the line break that split took out.
    at = end + 1;
  }
  // A fence that is never closed runs to the end of the text.
  if (open) blocks.push([open.start, text.length]);
  return blocks;
}

/** A span runs from some backticks to the next place with as many. */
function inlineSpans(text: string, blocks: readonly TextRange[]): TextRange[] {
  const runs = [...text.matchAll(/`+/g)]
    .map((match): TextRange => [match.index, match.index + match[0].length])
    .filter(([start]) => !isInRanges(start, blocks));
  const spans: TextRange[] = [];
  for (let index = 0; index < runs.length; index++) {
    const [start, end] = runs[index]!;
    let closing = index + 1;
    // In "``a`b``" the runs have lengths 2, 1 and 2, so the first closes with the third and the
    // span is 0 to 7.
    while (closing < runs.length && runs[closing]![1] - runs[closing]![0] !== end - start) closing++;
    // Without a partner the run is plain text, and the search goes on from the next run.
    if (closing === runs.length) continue;
    spans.push([start, runs[closing]![1]]);
    // Skips the closing run, which must not open another span.
    index = closing;
  }
  return spans;
}

export const isInRanges = (at: number, ranges: readonly TextRange[]): boolean =>
  ranges.some(([start, end]) => start <= at && at < end);

/** The parts of a message that are code, in order. */
export function findCodeRanges(text: string): TextRange[] {
  const blocks = fencedBlocks(text);
  return [...blocks, ...inlineSpans(text, blocks)].sort(([a], [b]) => a - b);
}
