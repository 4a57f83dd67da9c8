import { CodeLines, FENCE, isClosing } from "./code-lines";
import { count, ParagraphEffort } from "./paragraph-effort";

/** A piece that reads the same alone as in its text. */
export interface MarkdownPiece {
  text: string;
  /** Shown without being read as Markdown: reading it would hold up the page. */
  plain: boolean;
}

const MIN_PIECE = 400;

/** A definition, or raw markup: they change how text far from them is read. */
const FAR_REACHING = /^[ \t>*+\-\d.)]*(?:\[[^\]]{1,999}\]:|<[a-z/!?])/im;
const LIST_ITEM = /^( {0,3}(?:[-*+]|\d{1,9}[.)]))(?:([ \t]+)|$)/;

// The parser's work grows with the square of the marks in a paragraph, of the quotes and lists that end and of the
// headings that are underlined, and worse with the depth of quotes and lists. All else costs something for each piece.
const MAX_EFFORT = 2000 ** 2;
/** Letters and pictures that the own font lacks: the browser looks for another one wherever some begin. */
const FOREIGN = /[^\x00-\u04ff\u1e00-\u22ff]+/g;
/** In one paragraph, which is laid out whole however little of it is in view. */
const MOST_FOREIGN = 500;
const MAX_PARTS = 10_000;
const MAX_LENGTH = 200_000;
const CONTAINER = /^[ \t]*(?:>|[-*+](?=[ \t]|$)|\d{1,9}[.)](?=[ \t]|$))/;
const UNDERLINE = /^ {0,3}(?:=+|-+)$/;
/** At each of these the parser looks whether an address ends, and so at all that follow. */
const MANY_ENDS = /[!"'),.:;<?\]*_~&]{200}/;
/** How much more than a mark these cost. */
const WEIGHT = { container: 2, underline: 4, block: 3, foreign: 2 };
const TOO_DEEP = /^(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])(?=[ \t]))){20}|^[ \t]{60,}(?:[-*+]|\d{1,9}[.)])[ \t]/;

/**
 * Cuts Markdown between its paragraphs, lists and code. Text that is added at the end changes the last piece only, so
 * that a long reply is not read again with every word.
 */
export function markdownPieces(written: string): MarkdownPiece[] {
  // To the parser each of these ends a line.
  const text = written.replace(/\r\n?/g, "\n");
  const pieces: MarkdownPiece[] = [];
  const isFarReaching = FAR_REACHING.test(text);
  const isWhole = text.length < MIN_PIECE || isFarReaching;
  let start = 0;
  let effort = 0;
  let parts = 0;
  let paragraph = new ParagraphEffort(isFarReaching);
  let code = new CodeLines();
  let foreign = 0;
  /** In the open piece: what makes the parser go through all of it again. */
  let rounds = 0;
  let isTooHard = false;
  const endParagraph = () => {
    effort += paragraph.total;
    paragraph = new ParagraphEffort(isFarReaching);
    foreign = 0;
  };
  const cut = (end: number) => {
    endParagraph();
    effort += rounds ** 2;
    const isTooMuch = effort > MAX_EFFORT || parts > MAX_PARTS || end > MAX_LENGTH;
    pieces.push({ text: text.slice(start, end), plain: isTooHard || isTooMuch });
    start = end;
    code = new CodeLines();
    rounds = 0;
    isTooHard = false;
  };

  let afterBlank = false;
  let container = "";
  let openFence: string | null = null;
  /** How far a line must be set in to belong to the open list; 0 outside lists. */
  let listIndent = 0;
  for (let at = 0; at < text.length; ) {
    const lineEnd = text.indexOf("\n", at);
    const next = lineEnd === -1 ? text.length : lineEnd + 1;
    const line = lineOf(text, at, next);
    const runs = count(line, FOREIGN);
    parts += WEIGHT.foreign * runs;
    // Lists, tables and code can hardly be read as they were written, and each of their rows is laid out for itself.
    const isRow = openFence !== null || line.startsWith("|") || CONTAINER.test(line);
    foreign = isRow ? runs : foreign + runs;
    isTooHard ||= foreign > MOST_FOREIGN;

    if (openFence) {
      if (isClosing(line, openFence)) openFence = null;
    } else {
      const setIn = line.search(/[^ \t]/);
      const item = LIST_ITEM.exec(line);
      if (afterBlank && setIn === 0 && !(item && listIndent)) {
        listIndent = 0;
        if (!isWhole && at - start >= MIN_PIECE) cut(at);
      }
      if (setIn < listIndent || listIndent === 0) {
        if (item) listIndent = contentIndent(item);
        openFence = FENCE.exec(line)?.[1] ?? null;
      }
    }
    if (!code.has(line)) {
      const opened = CONTAINER.exec(line)?.[0].replace(/\d+/, "") ?? "";
      if (opened !== container) rounds += WEIGHT.container;
      container = opened;
      if (UNDERLINE.test(line)) rounds += WEIGHT.underline;
      parts += paragraph.read(line);
      if (opened || (line === "" && !afterBlank)) parts += WEIGHT.block;
      if (line === "") endParagraph();
      isTooHard ||= TOO_DEEP.test(line) || MANY_ENDS.test(line);
    }
    afterBlank = line === "";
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
