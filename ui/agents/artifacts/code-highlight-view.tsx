import { takeAnswer } from "@core";
import { useEffect, useState } from "react";
import type { ThemedToken } from "shiki/core";
import "./artifacts.css";
import { loadCodeHighlighter, loadGrammar } from "./code-highlighter";

export interface CodeHighlightViewProps {
  code: string;
  language?: string;
}

/** Longer code stays plain: colouring it would hold up the page. */
const MAX_LENGTH = 100_000;
const THEMES = { light: "github-light", dark: "github-dark" };
const LIMITS = { tokenizeMaxLineLength: 2000 };

async function colour(code: string, language: string): Promise<ThemedToken[][] | null> {
  if (code.length > MAX_LENGTH) return null;
  const highlighter = await loadCodeHighlighter();
  const lang = await loadGrammar(highlighter, language);
  return highlighter.codeToTokens(code, { lang, themes: THEMES, defaultColor: false, ...LIMITS }).tokens;
}

/** Code that scrolls in its own place: plain first, in colours as soon as they are known. */
export function CodeHighlightView({ code, language = "text" }: CodeHighlightViewProps) {
  const [coloured, setColoured] = useState<{ code: string; lines: ThemedToken[][] } | null>(null);
  useEffect(
    () => takeAnswer(colour(code, language), (lines) => setColoured(lines && { code, lines })),
    [code, language],
  );

  const lines = coloured?.code === code ? coloured.lines : null;
  return (
    <pre className="output scroll code-view" data-language={language}>
      <code>
        {lines
          ? lines.map((tokens, row) => (
              <span key={row}>
                {row > 0 && "\n"}
                {tokens.map(({ content, htmlStyle }, index) => (
                  <span key={index} style={htmlStyle}>
                    {content}
                  </span>
                ))}
              </span>
            ))
          : code}
      </code>
    </pre>
  );
}
