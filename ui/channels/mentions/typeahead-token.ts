/** What the user writes right before the caret: somebody's or a channel's slug. */
export interface TypeaheadToken {
  sign: "@" | "#";
  /** Where the sign stands. */
  start: number;
  query: string;
}

export function typeaheadTokenAt(text: string, caret: number): TypeaheadToken | null {
  let start = caret - 1;
  while (start >= 0 && /[A-Za-z0-9_-]/.test(text[start]!)) start--;
  const sign = text[start];
  return sign === "@" || sign === "#" ? { sign, start, query: text.slice(start + 1, caret) } : null;
}
