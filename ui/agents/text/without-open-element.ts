import { cutElements } from "../cut-elements";

const ELEMENTS = [
  ["[block:", "[/block]"],
  ["<antArtifact", "</antArtifact>"],
] as const;

/** The first line of a table and the beginning of the one below it, at the end of a text. */
const OPEN_TABLE = /(?:^|\n)( {0,3}\|[^\n]*)(?:\n([ \t|:-]*))?$/;
const cellsOf = (line: string) =>
  line
    .trim()
    .replace(/^\||\|$/g, "")
    .split("|").length;

/** Without its second line a table would stand there as it is written. */
function withoutTableHead(text: string): string {
  const paragraph = text.lastIndexOf("\n\n") + 1;
  const found = OPEN_TABLE.exec(text.slice(paragraph));
  if (!found) return text;
  const [, head = "", below = ""] = found;
  const before = text.slice(paragraph, paragraph + found.index);
  // What follows another line of a table is one of its rows.
  if (/(?:^|\n) {0,3}\|[^\n]*$/.test(before) || (below.endsWith("|") && cellsOf(below) === cellsOf(head))) return text;
  return text.slice(0, paragraph + found.index);
}

/** The text of a reply that still comes in, up to a block, an artifact or a table that cannot be shown yet. */
export function withoutOpenElement(text: string): string {
  let shown = text;
  for (const [opening, closing] of ELEMENTS) {
    let openAt = shown.length;
    cutElements(shown, opening, (start) => {
      const end = shown.indexOf(closing, start);
      if (end !== -1) return { end: end + closing.length };
      openAt = start;
      return "stop";
    });
    shown = shown.slice(0, openAt);
  }
  return withoutTableHead(shown);
}
