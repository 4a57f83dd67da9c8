import type { HighlighterCore } from "shiki/core";
import { grammarOf } from "./code-grammars";

let loading: Promise<HighlighterCore> | undefined;

/** One highlighter for all code of the page, fetched when code is first shown. A load that fails leaves all code plain. */
export function loadCodeHighlighter(): Promise<HighlighterCore> {
  loading ??= import("./create-code-highlighter").then(({ createCodeHighlighter }) => createCodeHighlighter());
  return loading;
}

/** Gives the language's name in the highlighter: "text" when it has no grammar. */
export async function loadGrammar(highlighter: HighlighterCore, language: string): Promise<string> {
  if (highlighter.getLoadedLanguages().includes(language)) return language;
  const grammar = grammarOf(language);
  if (!grammar) return "text";
  await highlighter.loadLanguage(grammar);
  return language;
}
