import { CodeText, useIsNear } from "@core";
import { useEffect, useRef, useState } from "react";
import "./artifacts.css";
import { colourCode } from "./colour-code";
import type { CodeLine } from "./read-code";

export interface CodeHighlightViewProps {
  code: string;
  language?: string;
}

/** Half a screen: colours are there before somebody has scrolled to them. */
const NEAR = { margin: "400px 0px", unseen: true };
/** Words that are coloured together. */
const PART = 500;

/** Code that scrolls in its own place: plain first, in colours where somebody looks. */
export function CodeHighlightView({ code, language = "text" }: CodeHighlightViewProps) {
  const place = useRef<HTMLPreElement>(null);
  const isNear = useIsNear(place, NEAR);
  const [coloured, setColoured] = useState<{ code: string; parts: CodeLine[][] } | null>(null);
  const last = useRef<Promise<void>>(Promise.resolve());
  useEffect(() => {
    if (!isNear) return;
    const leaving = new AbortController();
    // One after the other: what an agent still writes would otherwise never be done.
    last.current = last.current
      .then(() => colourCode(code, language, leaving.signal))
      .then(
        (lines) => setColoured(lines && { code, parts: inParts(lines) }),
        () => undefined,
      );
    return () => leaving.abort();
  }, [code, language, isNear]);
  // Code that has grown keeps its colours until the new ones are there.
  const known = coloured && code.startsWith(coloured.code) ? coloured : null;

  return (
    <pre ref={place} className="output scroll code-view" data-language={language}>
      <code>
        {known?.parts.map((lines, index) => (
          <CodePart key={index} lines={lines} />
        ))}
        <CodeText text={code.slice(known?.code.length)} />
      </code>
    </pre>
  );
}

function inParts(lines: readonly CodeLine[]): CodeLine[][] {
  const parts: CodeLine[][] = [];
  let size = PART;
  for (const [row, line] of lines.entries()) {
    if (size >= PART) {
      parts.push([]);
      size = 0;
    }
    // The break belongs to the line before, so that every part begins with a line.
    const end = row < lines.length - 1 ? [{ content: "\n", offset: 0 }] : [];
    parts.at(-1)?.push([...line, ...end]);
    size += line.length + 1;
  }
  return parts;
}

function CodePart({ lines }: { lines: readonly CodeLine[] }) {
  const place = useRef<HTMLSpanElement>(null);
  const isNear = useIsNear(place, NEAR);
  return (
    <span ref={place}>
      {isNear
        ? lines.flat().map(({ content, htmlStyle }, index) => (
            <span key={index} style={htmlStyle}>
              {content}
            </span>
          ))
        : lines.flatMap((line) => line.map(({ content }) => content)).join("")}
    </span>
  );
}
