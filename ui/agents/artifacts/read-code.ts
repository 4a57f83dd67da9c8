// The worker that finds the words of code and their colours.
import { createHighlighterCore, type LanguageRegistration, type ThemedToken } from "shiki/core";
import { createJavaScriptRegexEngine } from "shiki/engine/javascript";
import dark from "shiki/themes/github-dark.mjs";
import light from "shiki/themes/github-light.mjs";

export interface CodeQuestion {
  code: string;
  language: string;
  /** Where this worker meets the language for the first time: it reads no files itself. */
  grammar: LanguageRegistration[] | null;
}
export type CodeLine = readonly ThemedToken[];

const LOOK = { themes: { light: "github-light", dark: "github-dark" }, defaultColor: false } as const;
/** A longer line stays plain, or it would take more than all others together. Time is the window's to limit. */
const LIMITS = { tokenizeMaxLineLength: 2000, tokenizeTimeLimit: 0 };

const loading = createHighlighterCore({ themes: [dark, light], engine: createJavaScriptRegexEngine() });

addEventListener("message", async ({ data: { code, language, grammar } }: MessageEvent<CodeQuestion>) => {
  const highlighter = await loading;
  if (grammar) await highlighter.loadLanguage(grammar);
  const lines: CodeLine[] = highlighter.codeToTokens(code, { lang: language, ...LOOK, ...LIMITS }).tokens;
  postMessage(lines);
});
