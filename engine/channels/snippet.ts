/** What the text index takes for a word. */
const words = /[\p{L}\p{N}\p{Co}][\p{L}\p{N}\p{M}\p{Co}]*/gu;
const shownWords = 24;
/** So far from its first hit on a text is looked through for a better place. */
const readWords = 500;

/** Nobody looks for longer words. Thousands of accents on one letter take seconds to be brought into their order. */
const comparedLetters = 1_000;

/** Letters as the text index compares them. */
export const folded = (text: string): string =>
  text
    .slice(0, comparedLetters)
    .normalize("NFD")
    .replace(/\p{M}+/gu, "")
    .toLowerCase();

interface Word {
  start: number;
  end: number;
  /** What was looked for and begins this word. */
  hit: string | undefined;
}

/**
 * The part of a text that holds most of the words looked for, which stand between « and » there. The text index has a way
 * of its own, which takes minutes for a text that says one word ten thousand times.
 */
export function snippetOf(text: string, wanted: readonly string[]): string {
  const read: Word[] = [];
  const hits: number[] = [];
  let isAll = true;
  for (const { 0: word, index: start } of text.matchAll(words)) {
    if (read.length > (hits[0] ?? Number.POSITIVE_INFINITY) + readWords) {
      isAll = false;
      break;
    }
    const plain = folded(word);
    const hit = wanted.find((one) => plain.startsWith(one));
    if (hit !== undefined) hits.push(read.length);
    read.push({ start, end: start + word.length, hit });
  }
  const found = (from: number) => read.slice(from, from + shownWords).flatMap(({ hit }) => hit ?? []);
  let [first = 0] = hits;
  let most = 0;
  for (const at of hits) {
    const { size } = new Set(found(at));
    if (size > most) [first, most] = [at, size];
  }
  const last = hits.findLast((at) => at < first + shownWords) ?? first;
  const middle = first - Math.floor((shownWords - 1 - (last - first)) / 2);
  const from = Math.max(0, Math.min(middle, read.length - shownWords));
  const shown = read.slice(from, from + shownWords);
  let snippet = from > 0 ? "…" : "";
  let at = from > 0 ? (shown[0]?.start ?? 0) : 0;
  for (const { start, end, hit } of shown) {
    if (hit !== undefined) {
      snippet += `${text.slice(at, start)}«${text.slice(start, end)}»`;
      at = end;
    }
  }
  const isEnd = isAll && from + shown.length === read.length;
  return snippet + (isEnd ? text.slice(at) : `${text.slice(at, shown.at(-1)?.end)}…`);
}
