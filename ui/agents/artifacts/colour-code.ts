import type { GrammarState, ThemedToken } from "shiki/core";
import { loadCodeHighlighter, loadGrammar } from "./code-highlighter";

/** Longer code stays plain: to draw all its words would hold up the page. */
const MAX_LENGTH = 100_000;
/** So much is read at once; the page answers in between. */
const AT_ONCE = 2000;
/** For a whole text. What somebody wrote to take longer stays plain. */
const MOST_WORK_MS = 5000;
/** One line with such a run takes the grammar of Markdown up to half a minute. */
const LONG_RUN = /([~`])\1{79}/;
const THEMES = { light: "github-light", dark: "github-dark" };
const LIMITS = { tokenizeMaxLineLength: AT_ONCE };

/** The words of each line with their colours; null for what stays plain. */
export async function colourCode(code: string, language: string, signal: AbortSignal): Promise<ThemedToken[][] | null> {
  if (code.length > MAX_LENGTH || LONG_RUN.test(code)) return null;
  const highlighter = await loadCodeHighlighter();
  const lang = await loadGrammar(highlighter, language);
  const options = { lang, themes: THEMES, defaultColor: false, ...LIMITS } as const;
  const coloured: ThemedToken[][] = [];
  let grammarState: GrammarState | undefined;
  let worked = 0;
  for (const part of partsOf(code)) {
    if (signal.aborted || worked > MOST_WORK_MS) return null;
    if (coloured.length > 0) await new Promise((resolve) => setTimeout(resolve));
    const start = performance.now();
    const read = highlighter.codeToTokens(part, { ...options, grammarState });
    worked += performance.now() - start;
    coloured.push(...read.tokens);
    grammarState = read.grammarState;
  }
  return coloured;
}

/** Whole lines, put together up to a length. */
function partsOf(code: string): string[] {
  const parts: string[] = [];
  let start = 0;
  for (let end = code.indexOf("\n"); end !== -1; end = code.indexOf("\n", end + 1)) {
    if (end - start < AT_ONCE) continue;
    parts.push(code.slice(start, end));
    start = end + 1;
  }
  return [...parts, code.slice(start)];
}
