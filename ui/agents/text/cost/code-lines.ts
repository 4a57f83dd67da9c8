export const FENCE = /^ {0,3}(`{3,}(?=[^`]*$)|~{3,})/;
const MARKUP = /^ {0,3}<[a-z/!?]/i;
/** Goes on after a blank line. */
const LONG_MARKUP = /^ {0,3}<(?:!--(?!.*-->)|!(?!--)|\?|(?:pre|script|style|textarea)(?![\w-]))/i;

export const isClosing = (line: string, opening: string): boolean => {
  const marks = /^ {0,3}(`{3,}|~{3,})$/.exec(line)?.[1];
  return marks !== undefined && marks[0] === opening[0] && marks.length >= opening.length;
};

/**
 * Which lines are code beyond doubt. A mark of code inside markup or a list may open nothing, or close what seems open;
 * from there on all lines count as text, or a costly one could pass for code.
 */
export class CodeLines {
  private opening: string | null = null;
  private isInMarkup = false;
  private isInDoubt = false;

  has(line: string): boolean {
    if (this.opening) {
      if (isClosing(line, this.opening)) this.opening = null;
      return true;
    }
    this.isInMarkup = line !== "" && (this.isInMarkup || MARKUP.test(line));
    this.isInDoubt ||= LONG_MARKUP.test(line);
    const opening = FENCE.exec(line)?.[1];
    if (opening) {
      this.isInDoubt ||= this.isInMarkup || line.startsWith(" ");
      if (!this.isInDoubt) this.opening = opening;
    }
    return false;
  }
}
