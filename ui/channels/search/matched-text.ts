import { parseEngineTime } from "@core";
export interface TextSegment {
  text: string;
  /** Whether it was searched for. */
  hit: boolean;
}

const HIGHLIGHTED_WORDS = 8;
const LEAD = 40;

const oneLine = (text: string) => text.replace(/\s+/g, " ");

/** The engine's own marking: matched words between « and ». */
export function splitSnippetHits(snippet: string): TextSegment[] {
  const segments: TextSegment[] = [];
  let text = "";
  let hit = false;
  const close = () => {
    if (text) segments.push({ text, hit });
    text = "";
  };
  for (const character of oneLine(snippet)) {
    if (character === (hit ? "»" : "«")) {
      close();
      hit = !hit;
    } else if (character !== "«" && character !== "»") text += character;
  }
  close();
  return segments;
}

export const snippetPlainText = (snippet: string): string =>
  splitSnippetHits(snippet)
    .map(({ text }) => text)
    .join("")
    .trim();

const queryWords = (query: string): string[] => query.split(/\s+/).filter(Boolean);

/** Finds any of the words as it is written, in any case; the first of them wins where two begin at one place. */
const wordsPattern = (words: readonly string[], flags: string): RegExp =>
  new RegExp(`(${words.map((word) => word.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&")).join("|")})`, flags);

/** Marks the words of a query in a text that comes without marks. */
export function highlightQueryTerms(text: string, query: string): TextSegment[] {
  const words = queryWords(query).slice(0, HIGHLIGHTED_WORDS);
  const pieces = words.length ? text.split(wordsPattern(words, "gi")) : [text];
  // The words that the text was split at stand between the others.
  return pieces.map((piece, place) => ({ text: piece, hit: place % 2 === 1 })).filter((segment) => segment.text);
}

/** As much of a long text as shows the first word that was searched for. */
export function snippetAround(text: string, query: string, width = 220): string {
  const line = oneLine(text).trim();
  if (line.length <= width) return line;
  const words = queryWords(query);
  const found = words.length ? Math.max(0, line.search(wordsPattern(words, "i"))) : 0;
  const start = Math.max(0, Math.min(found - LEAD, line.length - width));
  const end = start + width;
  // A character made of two units is left out rather than halved.
  const piece = line.slice(start, end).replace(/^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/g, "");
  return `${start > 0 ? "..." : ""}${piece.trim()}${end < line.length ? "..." : ""}`;
}

export function formatHitTime(time: string): string {
  const date = new Date(parseEngineTime(time) ?? Number.NaN);
  if (Number.isNaN(date.getTime())) return "";
  return `${date.toLocaleDateString()} ${date.toLocaleTimeString([], { hour: "2-digit", minute: "2-digit" })}`;
}
