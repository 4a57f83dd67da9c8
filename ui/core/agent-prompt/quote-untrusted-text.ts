import { stripControlChars } from "../text-guards";

/** Invisible characters, which can carry a text that nobody sees or turn others around. */
const INVISIBLE = /\p{Default_Ignorable_Code_Point}/gu;
/** The grave accent and what looks like it: no value can end the fence that it stands in. */
const GRAVE_ACCENTS = /[`\u02CB\u02CE\u02F4\u1FEF\u1FFE\u2035-\u2037\uFF40]|\u0300|\u0340/g;

const foldLines = (text: string) =>
  text
    .replace(/\r\n?|[\u2028\u2029]/g, "\n")
    .replace(/[ \t]+/g, " ")
    .replace(/ ?\n ?/g, "\n")
    .replace(/\n{3,}/g, "\n\n");

/** A text that somebody else wrote, cleaned and bounded, to stand in a question to an agent. `max` counts characters. */
export function quoteUntrustedText(value: unknown, max = 120, { multiline = false } = {}): string {
  // A huge text costs no more than its beginning.
  const beginning = (typeof value === "string" ? value : stripControlChars(value)).slice(0, max * 8 + 64);
  const cleaned = stripControlChars(beginning).replace(INVISIBLE, "").replace(GRAVE_ACCENTS, "");
  const text = (multiline ? foldLines(cleaned) : cleaned.replace(/\s+/g, " ")).trim();
  const characters = [...text];
  return characters.length > max ? `${characters.slice(0, max).join("").trimEnd()}...` : text;
}
