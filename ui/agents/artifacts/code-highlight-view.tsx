import { takeAnswer } from "@core";
import { useEffect, useState } from "react";
import type { ThemedToken } from "shiki/core";
import "./artifacts.css";
import { colourCode } from "./colour-code";

export interface CodeHighlightViewProps {
  code: string;
  language?: string;
}

/** Code that scrolls in its own place: plain first, in colours as soon as they are known. */
export function CodeHighlightView({ code, language = "text" }: CodeHighlightViewProps) {
  const [coloured, setColoured] = useState<{ code: string; lines: ThemedToken[][] } | null>(null);
  useEffect(() => {
    const leaving = new AbortController();
    const answer = colourCode(code, language, leaving.signal);
    const leave = takeAnswer(answer, (lines) => setColoured(lines && { code, lines }));
    return () => {
      leave();
      leaving.abort();
    };
  }, [code, language]);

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
