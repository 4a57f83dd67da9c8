/*
 * Computes the text and selection that follow a Markdown command, without changing what it is
 * given. Both helpers move the selection along with the text, so it still covers the same words
 * afterwards.
 */
import type { TextEdit } from "../../../channels";

export interface MarkdownCommand {
  title: string;
  /** Around the selection. */
  wrap?: readonly [string, string];
  /** Before each line of it. */
  prefix?: string;
}

const wrap = ({ value, start, end }: TextEdit, [open, close]: readonly [string, string]): TextEdit => ({
  value: value.slice(0, start) + open + value.slice(start, end) + close + value.slice(end),
  start: start + open.length,
  end: end + open.length,
});

function prefixLines({ value, start, end }: TextEdit, prefix: string): TextEdit {
  // Searching from one before the caret skips a newline at the caret itself: in "ab\ncd" with
  // start 2 it finds none and gives 0.
  const from = start > 0 ? value.lastIndexOf("\n", start - 1) + 1 : 0;
  const lines = value.slice(from, end).split("\n");
  const text = lines.map((line) => prefix + line).join("\n");
  // Every line adds one prefix before the end: "a\nb" selected 0 to 3 with "- " becomes 2 to 7.
  return {
    value: value.slice(0, from) + text + value.slice(end),
    start: start + prefix.length,
    end: end + lines.length * prefix.length,
  };
}

export const applyMarkdown = (edit: TextEdit, command: MarkdownCommand): TextEdit => {
  const wrapped = command.wrap ? wrap(edit, command.wrap) : edit;
  return command.prefix ? prefixLines(wrapped, command.prefix) : wrapped;
};
