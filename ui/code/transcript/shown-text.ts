/** A lone carriage return, too, would let a text write over itself; tags spell out what only a model reads. */
const INVISIBLE =
  /[\0-\x08\x0b\x0c\x0e-\x1f\x7f-\x9f\xad\u061c\u115f\u1160\u180e\u200b-\u200f\u2028-\u202e\u2060-\u2069\u3164\ufeff\uffa0\u{e0000}-\u{e007f}]|\r(?!\n)/gu;
/** No script piles up so many on one character. The browser takes minutes to lay thousands of them out. */
const PILED_MARKS = /(?<=\p{M}{30})\p{M}/gu;

const codesOf = (text: string) =>
  text
    .split("")
    .map((unit) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, "0")}`)
    .join("");

/** What a model, a tool or a folder has named, so that nothing in it can hide or change places. */
export function escapeInvisibleChars(value: unknown): string {
  const text = typeof value === "string" ? value : String(value ?? "");
  return text.replace(INVISIBLE, codesOf).replace(PILED_MARKS, codesOf);
}

export function clampLines(text: string, max: number): { shown: string; hidden: number } {
  const lines = text.split("\n");
  if (lines.length <= max) return { shown: text, hidden: 0 };
  return { shown: lines.slice(0, max).join("\n"), hidden: lines.length - max };
}

/** Minutes and seconds. */
export function formatCountdown(ms: number): string {
  const seconds = Math.max(0, Math.ceil(ms / 1000));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
}
