const CONTROL_CHARS = /[\0-\x08\x0b\x0c\x0e-\x1f\x7f-\x9f]/g;
/** No script piles up so many on one character. The browser takes minutes to lay thousands of them out. */
const PILED_MARKS = /([\p{M}\p{Emoji_Modifier}\u200C\u200D]{30})[\p{M}\p{Emoji_Modifier}\u200C\u200D]+/gu;
/** Between any two of these a line may end. */
const FREE = "[\\p{Ideographic}\\u3041-\\u3096\\u30a1-\\u30fa\\uac00-\\ud7a3]";
/** No line ends after a blank that follows one of these. */
const OPENING = "[\\s\\p{Ps}\\p{Pi}\\p{Pf}]";
/** What may begin a line. Closing marks may not, even behind a blank. */
const BEGINNING = "(?:[\"'#&*@\\\\]|[^\\s\\p{Pe}\\p{Pf}\\p{Po}\\p{Lm}\\p{Cf}])";
/** Where a line may end without doubt, whatever is around. Letters that aren't known here count as parts of a long word. */
const LINE_ENDS = new RegExp(`\n|(?<!${OPENING})[ \t]+(?=${BEGINNING})|${FREE}{2,}`, "u");
/** None that anybody writes; addresses can be as long. */
const LONG_WORD = 500;
const LEFTWARD = "\\u0590-\\u08ff\\ufb1d-\\ufdff\\ufe70-\\ufefc";
const PLAIN_MARKS = " \\t!-/:-@[-`{-~";
/** Where writing to the left ends and something else begins. */
const TURN = new RegExp(`[${LEFTWARD}][${PLAIN_MARKS}]*[^${LEFTWARD}${PLAIN_MARKS}]`, "g");
/** In one paragraph. That takes the browser a second, and twice as many four. */
const MOST_TURNS = 20_000;
/** Up to here a key takes a fifth of a second, whatever is written. A little beyond it takes half a minute. */
const LONG_PARAGRAPH = 200_000;
/** Where the letters come from another font, or the width of a blank from what stands before it. */
const OTHER_LETTERS = /[^\0-\u024f\u2000-\u20cf]+|\t/g;
const MOST_OTHER_LETTERS = 5000;
/** Unseen signs that turn the direction of writing, as some programs put around names, or hold letters together. */
const UNSEEN = /[\u202a-\u202e\u2060-\u2069\ufeff]/g;
const MOST_UNSEEN = 5000;
/** These show a text in another order than the one in which it runs. */
const DIRECTION_MARKS = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;
/** They would change the prototype of the object that they are copied to, or pass for its own members. */
const UNSAFE_KEYS = new Set(["__proto__", "constructor", "prototype"]);

/** Text from outside as it may be shown: without control characters; tabs and line breaks stay. */
export function stripControlChars(value: unknown): string {
  if (typeof value === "string") return value.replace(CONTROL_CHARS, "").replace(PILED_MARKS, "$1");
  try {
    return String(value ?? "");
  } catch {
    // An object from outside may bring a `toString` that is no function.
    return "";
  }
}

/**
 * A text from outside in the order of its characters: what is decided about, and names of files. Otherwise a program's name
 * could end like a picture's.
 */
export const shownText = (value: unknown): string => stripControlChars(value).replace(DIRECTION_MARKS, "");

/**
 * What it costs the browser to find the lines of a text; 0 for most. It lays a long word out again for each of its lines,
 * in any script: one of 200,000 letters takes it half a minute.
 */
export const wrappingEffort = (text: string): number =>
  text.length < LONG_WORD
    ? 0
    : text.split(LINE_ENDS).reduce((effort, { length }) => (length < LONG_WORD ? effort : effort + length ** 2), 0);

const isEndless = (paragraph: string): boolean =>
  (paragraph.match(TURN)?.length ?? 0) > MOST_TURNS ||
  (paragraph.length > LONG_PARAGRAPH && (paragraph.match(OTHER_LETTERS)?.length ?? 0) > MOST_OTHER_LETTERS);

/**
 * Whether a paragraph changes its direction or its letters so often that the browser would take up to minutes to lay it out.
 * Nobody writes so; a whole book of Hebrew with English names changes less.
 */
export const holdsUpWindow = (text: string): boolean =>
  text.length > 2 * MOST_TURNS && text.split("\n").some(isEndless);

/** The browser takes many seconds to lay out tens of thousands of them, and as long again with each key that is typed there. */
export const withoutManyUnseen = (text: string): string =>
  text.length > MOST_UNSEEN && (text.match(UNSEEN)?.length ?? 0) > MOST_UNSEEN ? text.replace(UNSEEN, "") : text;

/** The first `limit` characters. A character made of two units is left out rather than halved. */
export const cutText = (text: string, limit: number): string =>
  text.length > limit ? text.slice(0, limit).replace(/[\uD800-\uDBFF]$/, "") : text;

export const sanitizeText = (value: unknown, limit = 4000): string => cutText(stripControlChars(value), limit);

export type Scalar = string | number | boolean | null;

const isScalar = (value: unknown): value is Scalar =>
  value === null || typeof value === "string" || typeof value === "number" || typeof value === "boolean";

/** The plain values of an object from outside, so many and so long as given. */
export function pickScalarFields(value: unknown, maxFields = 30, maxText = 2000): Record<string, Scalar> {
  if (typeof value !== "object" || value === null || Array.isArray(value)) return {};
  const fields = Object.entries(value).flatMap(([name, field]): [string, Scalar][] => {
    if (UNSAFE_KEYS.has(name) || !isScalar(field)) return [];
    return [[name, typeof field === "string" ? cutText(field, maxText) : field]];
  });
  return Object.fromEntries(fields.slice(0, maxFields));
}
