/*
 * Builds the Shiki highlighter with both GitHub themes but no languages, which loadGrammar adds
 * one by one as they are needed.
 */
import { createHighlighterCore, type HighlighterCore } from "shiki/core";
import { createJavaScriptRegexEngine } from "shiki/engine/javascript";
import dark from "shiki/themes/github-dark.mjs";
import light from "shiki/themes/github-light.mjs";

export const createCodeHighlighter = (): Promise<HighlighterCore> =>
  createHighlighterCore({ themes: [dark, light], langs: [], engine: createJavaScriptRegexEngine() });
