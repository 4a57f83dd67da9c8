import { LineStarts } from "./line-starts";

const MARKS = /[*_~`[\]]|<[!?]/g;
const PARTS = /[|<>@#&\\]|:\/\/|www\./gi;
/** Each is drawn as a button that looks up what it leads to. */
const REFERENCES = /TASK-|artifact:|qor:\/\//gi;
/** Here the parser looks for an address. Each time it goes back to the last bracket that is still open. */
const LOOKS = /(?<![\w+.-])[\w+.-]|(?<=[\d_+.-])h/gi;
/** A bracket beside one of these may close nothing: it can be escaped, code, or part of an address. */
const HIDING = /[\\`<(]/;
/** From each of these the parser may read on to the end of the paragraph, and find nothing. */
const SEARCHES = /<[!?]|www\./gi;
const BARS = /\|/g;
/** The line under the head of a table. */
const COLUMNS = /^(?=.*-)(?=.*\|)[\s|:\-+*>\d.)]+$/;
/** How much less than a mark these cost. */
const SHARE = { look: 1 / 3, searched: 1 / 10 };
const PARTS_OF_REFERENCE = 10;
/** Each becomes a link of its own. */
const MAIL_ADDRESSES = /\w@\w/g;
const PARTS_OF_ADDRESS = 3;

export const count = (text: string, pattern: RegExp): number => text.match(pattern)?.length ?? 0;

/**
 * What the lines between two blank ones cost the parser. Where many marks of a text wait for their end, each that follows
 * costs more, so long lists and tables are cheap: each of their rows is a text of its own.
 */
export class ParagraphEffort {
  private readonly starts: LineStarts;
  /** Of the texts that have ended. */
  private ended = 0;
  private marks = 0;
  private brackets = 0;
  private looks = 0;
  private searches = 0;
  private length = 0;
  private columns = 0;

  constructor(hasMarkup: boolean) {
    this.starts = new LineStarts(hasMarkup);
  }

  get total(): number {
    return this.ended + this.marks ** 2 + (SHARE.look * this.looks) ** 2 + SHARE.searched * this.searches * this.length;
  }

  /** Gives how many parts the line will be drawn with. */
  read(line: string): number {
    if (this.starts.begins(line)) {
      this.ended = this.total;
      this.marks = this.brackets = this.looks = this.searches = this.length = 0;
    }
    const marks = count(line, MARKS);
    this.marks += marks;
    this.searches += count(line, SEARCHES);
    this.length += line.length;
    const isPlain = !HIDING.test(line);
    for (const part of line.split(/(?=[[\]])/)) {
      if (part.startsWith("[")) this.brackets++;
      else if (part.startsWith("]") && this.brackets > 0 && isPlain) this.brackets--;
      if (this.brackets > 0) this.looks += count(part, LOOKS);
    }
    const bars = count(line, BARS);
    if (COLUMNS.test(line)) this.columns = Math.max(this.columns, bars);
    // Every row of a table gets all cells, however few it names.
    const added = Math.max(0, this.columns - bars);
    const links = PARTS_OF_REFERENCE * count(line, REFERENCES) + PARTS_OF_ADDRESS * count(line, MAIL_ADDRESSES);
    return 1 + marks + count(line, PARTS) + links + added;
  }
}
