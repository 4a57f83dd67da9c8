const ITEM = /^( {0,3}(?:[-*+]|(\d{1,9})[.)]))([ \t]+)\S/;
const FENCE = /^[ \t]*(?:`{3}|~{3})/;
/** A line after one of these may still belong to it. */
const CONTAINER = /^[ \t]*(?:[->*+]|\d|\[\^)/;
/** The line under the head of a table. */
const UNDER_HEAD = /^\|(?:[ \t]*:?-+:?[ \t]*\|)+(?:[ \t]*:?-+:?)?$/;

const cells = (row: string): number =>
  row
    .replace(/\\[\\|]/g, "")
    .replace(/^\||\|$/g, "")
    .split("|").length;

/**
 * Which lines between two blank ones begin a text of their own: list items and rows of tables. Where only the parser
 * could tell, a line counts as going on with the one before.
 */
export class LineStarts {
  private before = "";
  private isFirst = true;
  private isContained = false;
  private isTable = false;
  /** How far the text of the open item is set in; 0 without one. */
  private itemIndent = 0;

  /** Raw markup may hide what looks like an item. */
  constructor(private readonly hasMarkup: boolean) {}

  begins(line: string): boolean {
    const isRow = this.isRow(line);
    const isItem = this.isItem(line);
    this.before = line;
    this.isFirst = false;
    this.isContained ||= CONTAINER.test(line);
    return isRow || isItem;
  }

  private isItem(line: string): boolean {
    const blank = /^[ \t]*/.exec(line)?.[0] ?? "";
    const indent = blank.includes("\t") ? 4 : blank.length;
    const [, marker = "", number, gap = ""] = ITEM.exec(line) ?? [];
    // Amid other text, a number other than 1 is part of that text.
    const isItem = marker !== "" && (!number || number === "1" || this.isFirst || indent < this.itemIndent);
    if (isItem)
      this.itemIndent = this.hasMarkup || gap.includes("\t") || gap.length > 4 ? 0 : marker.length + gap.length;
    else if (indent < this.itemIndent || FENCE.test(line)) this.itemIndent = 0;
    return isItem;
  }

  private isRow(line: string): boolean {
    const isHead = !this.isContained && this.before.startsWith("|") && UNDER_HEAD.test(line);
    this.isTable = line.startsWith("|") && (this.isTable || (isHead && cells(this.before) === cells(line)));
    return this.isTable;
  }
}
