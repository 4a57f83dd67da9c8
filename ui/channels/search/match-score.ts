const LITERAL_SCORE = 1000;
const IN_ORDER_SCORE = 100;

/** A text without accents and case, as names are looked for. */
export const foldForMatch = (text: string): string =>
  text
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .replace(/[đĐ]/g, "d")
    .toLowerCase();

function holdsInOrder(text: string, letters: string): boolean {
  let at = 0;
  for (const letter of letters) {
    at = text.indexOf(letter, at) + letter.length;
    if (at < letter.length) return false;
  }
  return true;
}

/** How well a text answers a query: below 0 not at all; a literal match always before letters that only come in order. */
export function fuzzyMatchScore(query: string, text: string): number {
  const wanted = foldForMatch(query);
  if (!wanted.trim()) return 0;
  const folded = foldForMatch(text);
  const at = folded.indexOf(wanted);
  if (at >= 0) return Math.max(IN_ORDER_SCORE + 1, LITERAL_SCORE - at);
  return holdsInOrder(folded, wanted) ? IN_ORDER_SCORE : -1;
}

/** The items that answer a query, best first. */
export const rankByMatch = <T>(items: readonly T[], query: string, textOf: (item: T) => string): T[] =>
  items
    .map((item) => ({ item, score: fuzzyMatchScore(query, textOf(item)) }))
    .filter(({ score }) => score >= 0)
    .sort((a, b) => b.score - a.score)
    .map(({ item }) => item);
