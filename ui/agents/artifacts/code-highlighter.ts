import type { HighlighterCore } from "shiki/core";

let loading: Promise<HighlighterCore> | undefined;

/** One highlighter for all code of the page; its grammars are no part of the first load. */
export function loadCodeHighlighter(): Promise<HighlighterCore> {
  loading ??= import("./code-grammars").then(({ createCodeHighlighter }) => createCodeHighlighter());
  return loading;
}

// The first code of a message should not wait for it. A load that fails leaves all code plain.
loadCodeHighlighter().catch(() => undefined);
