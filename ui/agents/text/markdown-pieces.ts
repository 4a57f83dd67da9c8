import { FENCE, isClosing } from "./cost/code-lines";
import { ReadingCost } from "./cost/reading-cost";
import { LinkDefinitions } from "./link-definitions";

/** A piece that reads the same alone, behind its definitions, as in its text. */
export interface MarkdownPiece {
  text: string;
  /** What its links lead to, as far as the text says so elsewhere. */
  definitions: string;
  /** Shown without being read as Markdown: reading it would hold up the page. */
  plain: boolean;
  /** What reading and drawing it costs, as a share of what a text may cost at once. */
  cost: number;
}

export const costOf = (parts: readonly { cost: number }[]): number => parts.reduce((sum, { cost }) => sum + cost, 0);

const MIN_PIECE = 400;
const MAX_LENGTH = 200_000;
/** Of definitions, that cost as much as a text may cost at once. */
const MAX_DEFINITIONS = 50_000;

const MARKUP = /^[ \t>*+\-\d.)]*<[a-z/!?]/im;
/** A definition, or raw markup that goes on after a blank line: they change how text far from them is read. */
const FAR_REACHING = /^[ \t>*+\-\d.)]*(?:\[[^\]]{1,999}\]:|<(?:[!?]|(?:pre|script|style|textarea)(?![\w-])))/im;
const LIST_ITEM = /^( {0,3}(?:[-*+]|\d{1,9}[.)]))(?:([ \t]+)|$)/;

/**
 * Cuts Markdown between its paragraphs, lists and code. Text that is added at the end changes the last piece only, so
 * that a long reply is not read again with every word.
 */
export function markdownPieces(written: string): MarkdownPiece[] {
  // To the parser each of these ends a line.
  const text = written.replace(/\r\n?/g, "\n");
  const known = text.length >= MIN_PIECE && FAR_REACHING.test(text) ? new LinkDefinitions(text) : null;
  const isWhole = text.length < MIN_PIECE || (known !== null && FAR_REACHING.test(known.rest));
  const cost = new ReadingCost(MARKUP.test(text));
  const pieces: MarkdownPiece[] = [];
  let start = 0;
  const cut = (end: number) => {
    const piece = text.slice(start, end);
    const definitions = (!isWhole && known?.neededBy(piece)) || "";
    const share = cost.endPiece() + definitions.length / MAX_DEFINITIONS;
    const plain = share > 1 || piece.length > MAX_LENGTH;
    pieces.push({ text: piece, definitions, plain, cost: plain ? 0 : share });
    start = end;
  };

  let isAfterBlank = false;
  let openFence: string | null = null;
  /** How far a line must be set in to belong to the open list; 0 outside lists. */
  let listIndent = 0;
  for (let at = 0; at < text.length; ) {
    const lineEnd = text.indexOf("\n", at);
    const next = lineEnd === -1 ? text.length : lineEnd + 1;
    const line = lineOf(text, at, next);
    const isInCode = openFence !== null;
    if (openFence) {
      if (isClosing(line, openFence)) openFence = null;
    } else {
      const setIn = line.search(/[^ \t]/);
      const item = LIST_ITEM.exec(line);
      if (isAfterBlank && setIn === 0 && !(item && listIndent)) {
        listIndent = 0;
        if (!isWhole && at - start >= MIN_PIECE) cut(at);
      }
      if (setIn < listIndent || listIndent === 0) {
        if (item) listIndent = contentIndent(item);
        openFence = FENCE.exec(line)?.[1] ?? null;
      }
    }
    cost.add(line, isInCode);
    isAfterBlank = line === "";
    at = next;
  }
  cut(text.length);
  return pieces;
}

/** What is set in by more than four blanks is code inside the item. */
function contentIndent([, marker = "", gap = ""]: RegExpExecArray): number {
  return marker.length + (gap.length > 4 ? 1 : gap.length || 1);
}

/** A line without the blanks at its end. Others than these are text to the parser. */
function lineOf(text: string, start: number, next: number): string {
  let end = next;
  while (end > start && " \t\n".includes(text.charAt(end - 1))) end--;
  return text.slice(start, end);
}
