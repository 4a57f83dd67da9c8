import { turnsIn } from "@core";
import { CodeLines } from "./code-lines";
import { count, ParagraphEffort } from "./paragraph-effort";

/** In marks that the parser goes over again. */
const MAX_EFFORT = 2000 ** 2;
export const MAX_PARTS = 10_000;
/**
 * Letters and pictures that the own font lacks: the browser looks for another one wherever some begin. The unseen signs that
 * turn the direction of writing cost as much, each by itself.
 */
const TURN = "[\\u061c\\u200e\\u200f\\u202a-\\u202e\\u2066-\\u2069]";
const FOREIGN_WORD = "[^\\x00-\\u04ff\\u1e00-\\u22ff]+";
const FOREIGN = new RegExp(`${TURN}|${FOREIGN_WORD}`, "g");
/** Words in a row keep the other font: a paragraph of them costs little. */
const FOREIGN_RUNS = new RegExp(`${TURN}|${FOREIGN_WORD}(?: ${FOREIGN_WORD})*`, "g");
/** In one paragraph, which is laid out whole however little of it is in view. */
const MOST_FOREIGN = 500;
const CONTAINER = /^[ \t]*(?:>|[-*+](?=[ \t]|$)|\d{1,9}[.)](?=[ \t]|$))/;
const UNDERLINE = /^ {0,3}(?:=+|-+)$/;
const CODE = /^[ \t>*+\-\d.)]*(?:`{3}|~{3})/;
/** How much more than a mark these cost. Code is drawn with its buttons. */
const WEIGHT = {
  container: 2,
  underline: 4,
  block: 3,
  foreign: 2,
  inRow: 1 / 10,
  turn: 1 / 4,
  code: 30,
  codeLine: 1 / 20,
};

const TOO_DEEP = /^(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])(?=[ \t]))){20}|^[ \t]{60,}(?:[-*+]|\d{1,9}[.)])[ \t]/;
/** At each of these the parser looks whether an address ends, and so at all that follow. */
const MANY_ENDS = /[!"'),.:;<?\]*_~&]{200}/;

/**
 * Weighs a text before it is read as Markdown. The parser knows no limit: some thousand marks that wait for their end hold
 * it up for minutes, and with it the window of everybody who opens the channel. So each line is looked at once, and a
 * piece that would cost too much is shown as it was written. What counts:
 *
 * - the effort: what the parser goes over again and again. It grows with the square of the marks in a paragraph, of the
 *   quotes and lists that end, and of the headings that are underlined;
 * - the parts that are drawn in the end;
 * - letters that need another font.
 *
 * In doubt a line counts as what costs more, or a costly one could pass for a cheap one.
 */
export class ReadingCost {
  // Of the open piece.
  private effort = 0;
  private parts = 0;
  private code = new CodeLines();
  private reopened = 0;
  private isTooHard = false;
  // Of the open paragraph.
  private paragraph: ParagraphEffort;
  private foreign = 0;

  private container = "";
  private isAfterBlank = false;

  constructor(private readonly hasMarkup: boolean) {
    this.paragraph = new ParagraphEffort(hasMarkup);
  }

  /** Code keeps its lines, so each is laid out for itself. */
  add(line: string, isInCode: boolean): void {
    this.addLetters(line, isInCode);
    if (isInCode) this.parts += WEIGHT.codeLine;
    else if (CODE.test(line)) this.parts += WEIGHT.code;
    if (!this.code.has(line)) this.addMarks(line);
    this.isAfterBlank = line === "";
  }

  /** What the piece that ends here costs. Above 1 it would hold up the page by itself. */
  endPiece(): number {
    this.endParagraph();
    const effort = (this.effort + this.reopened ** 2) / MAX_EFFORT;
    const cost = this.isTooHard ? Number.POSITIVE_INFINITY : Math.max(effort, this.parts / MAX_PARTS);
    this.code = new CodeLines();
    this.effort = this.parts = this.reopened = 0;
    this.isTooHard = false;
    return cost;
  }

  private addLetters(line: string, isInCode: boolean): void {
    const words = count(line, FOREIGN);
    this.parts += WEIGHT.foreign * words;
    const runs = Math.max(count(line, FOREIGN_RUNS), WEIGHT.turn * turnsIn(line)) + WEIGHT.inRow * words;
    // Lists and tables can hardly be read as they were written, and each of their rows is laid out for itself, too.
    const isRow = isInCode || line.startsWith("|") || CONTAINER.test(line);
    this.foreign = isRow ? runs : this.foreign + runs;
    this.isTooHard ||= this.foreign > MOST_FOREIGN;
  }

  private addMarks(line: string): void {
    const container = CONTAINER.exec(line)?.[0].replace(/\d+/, "") ?? "";
    if (container !== this.container) this.reopened += WEIGHT.container;
    this.container = container;
    if (UNDERLINE.test(line)) this.reopened += WEIGHT.underline;
    this.parts += this.paragraph.read(line);
    if (container || (line === "" && !this.isAfterBlank)) this.parts += WEIGHT.block;
    if (line === "") this.endParagraph();
    this.isTooHard ||= TOO_DEEP.test(line) || MANY_ENDS.test(line);
  }

  private endParagraph(): void {
    this.effort += this.paragraph.total;
    this.paragraph = new ParagraphEffort(this.hasMarkup);
    this.foreign = 0;
  }
}
