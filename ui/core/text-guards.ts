/** Patterns that name whole scripts take the browser some milliseconds to make, for which every start would wait. */
function madeWhenUsed(pattern: string, flags: string): () => RegExp {
  let made: RegExp | undefined;
  return () => {
    made ??= new RegExp(pattern, flags);
    return made;
  };
}

const CONTROL_CHARS = /[\0-\x08\x0b\x0c\x0e-\x1f\x7f-\x9f]/g;
/** No script piles up more than 30 on one character. The browser takes minutes to lay thousands of them out. */
const MARK = "[\\p{M}\\p{Emoji_Modifier}\\u200C\\u200D]";
const PILED_MARKS = new RegExp(`(${MARK}{30})${MARK}+`, "gu");
/** Between any two of these a line may end. */
const FREE = "[\\p{Ideographic}\\u3041-\\u3096\\u30a1-\\u30fa\\uac00-\\ud7a3]";
/** No line ends after a blank that follows one of these. */
const OPENING = "[\\s\\p{Ps}\\p{Pi}\\p{Pf}]";
/** What may begin a line. Closing marks may not, even behind a blank. */
const BEGINNING = "(?:[\"'#&*@\\\\]|[^\\s\\p{Pe}\\p{Pf}\\p{Po}\\p{Lm}\\p{Cf}])";
/** Where a line may end without doubt, whatever is around. Letters that aren't known here count as parts of a long word. */
const lineEnds = madeWhenUsed(`\n|(?<!${OPENING})[ \t]+(?=${BEGINNING})|${FREE}{2,}`, "u");
/** None that anybody writes; addresses can be as long. */
const LONG_WORD = 500;
const LATIN = "\\0-\\u024f\\u2000-\\u20cf";
/** These come from one font file, whatever stands around them. */
const USUAL = "\\0-\\u00ff\\u2010-\\u2027\\u2030\\u2039\\u203a\\u20ac";
/** Each has fonts of its own. Of all others, such as emoji and signs, two that differ may come from two fonts. */
const SCRIPTS = [
  ..."Grek Cyrl Armn Hebr Arab Deva Beng Guru Gujr Orya Taml Telu Knda Mlym Sinh Thai Laoo Tibt Mymr Geor Ethi Khmr"
    .split(" ")
    .map((name) => `\\p{scx=${name}}`),
  "\\p{scx=Hani}\\p{scx=Hira}\\p{scx=Kana}",
  // Last, since marks of Chinese and Japanese count as Korean, too.
  "\\p{scx=Hang}",
];
/** Where the letters come from another font, or the width of a blank from what stands before it. */
const otherLetters = madeWhenUsed(
  `(?![${USUAL}])(?:${SCRIPTS.map((script) => `[${script}]+`).join("|")}|([^${USUAL}${SCRIPTS.join("")}])\\1*)|\t`,
  "gu",
);
/** Where Latin letters or digits follow them. */
const latinAgain = madeWhenUsed(`[^${LATIN}][\\0-/:-@[-\`{-\\u00bf\\u2000-\\u20cf]*[\\dA-Za-z\\u00c0-\\u024f]`, "g");
const FROM_RIGHT = "\\u0590-\\u08ff\\u200f\\ufb1d-\\ufdff\\ufe70-\\ufefc\\u{10800}-\\u{10fff}\\u{1e800}-\\u{1efff}";
/** Words in a row that run from right to left, with the numbers and signs behind them. */
const backwards = madeWhenUsed(`[${FROM_RIGHT}][${FROM_RIGHT}\\0-@[-\`{-\\u00bf\\u2000-\\u200d\\u2010-\\u20cf]*`, "gu");
/** These run from left to right even there. */
const NUMBER = /[\p{N}\u0600-\u0605\u066b\u066c\u06dd]+/gu;
/** In the shortest paragraph each of these costs as if it stood in one of so many letters. */
const LEAST_LENGTH = 16_000;
/** One or two seconds, and in a long paragraph as many again with each key. */
const MOST_EFFORT = 4e9;
/** A fifth of a second, for a text whose lines the browser has to find. It goes through all changes of a paragraph for each. */
const MOST_EFFORT_FOR_LINES = 3e8;
/** Fewer letters never cost as much, however often they change. */
const LEAST_COSTLY = 16_000;
/** What turns of direction cost, times their square. */
const TURN_EFFORT = 12;
/** Unseen signs that turn the direction of writing, as some programs put around names, or hold letters together; piled marks. */
const UNSEEN = new RegExp(`[\\u202a-\\u202e\\u2060-\\u2069\\ufeff]|${MARK}(?<=${MARK}{31})`, "gu");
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
    : text.split(lineEnds()).reduce((effort, { length }) => (length < LONG_WORD ? effort : effort + length ** 2), 0);

const countOf = (text: string, pattern: RegExp): number => text.match(pattern)?.length ?? 0;

/** How often a paragraph changes between the directions of writing. */
export const turnsIn = (paragraph: string): number =>
  (paragraph.match(backwards()) ?? []).reduce((turns, words) => turns + 1 + countOf(words, NUMBER), 0);

/**
 * Whether a text changes its letters or its direction so often that the browser would take up to minutes to lay it out: the
 * longer the paragraph, the more each change costs. Nobody writes so; a whole book of Hebrew with English names costs half.
 * `findsLines`: where lines end by themselves, less is too much.
 */
export function holdsUpWindow(text: string, findsLines = false): boolean {
  if (text.length <= LEAST_COSTLY) return false;
  let effort = 0;
  let effortForLines = 0;
  for (const paragraph of text.split("\n")) {
    const { length } = paragraph;
    const changes = countOf(paragraph, otherLetters()) + countOf(paragraph, latinAgain());
    effort += changes * (length + LEAST_LENGTH) + TURN_EFFORT * turnsIn(paragraph) ** 2;
    effortForLines += changes * length;
  }
  return effort > MOST_EFFORT || (findsLines && effortForLines > MOST_EFFORT_FOR_LINES);
}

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
