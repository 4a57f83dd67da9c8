/*
 * Turns a question's text into React nodes: it splits the text into lines, each line into marked
 * and plain pieces, and each piece into one element.
 */
import { TextParts } from "@core";
import { Fragment, type ReactNode } from "react";

/**
 * The capturing group makes split keep the marked pieces: "a **b** c" gives "a ", "**b**" and "
 * c".
 */
const PIECES = /(\*\*[^*]+\*\*|\*[^*]+\*|`[^`]+`|- )/;

function piece(text: string): ReactNode {
  if (text === "- ") return <span className="faint">• </span>;
  if (!PIECES.test(text)) return <TextParts text={text} />;
  if (text.startsWith("**")) return <strong className="strong">{text.slice(2, -2)}</strong>;
  if (text.startsWith("*")) return <em>{text.slice(1, -1)}</em>;
  return <code className="mono">{text.slice(1, -1)}</code>;
}

/** The little markup that a question may carry: bold, italic, code and bullets, and no links. */
export const renderAskText = (text: string): ReactNode =>
  text.split(/\r?\n/).map((line, row) => (
    <Fragment key={row}>
      {row > 0 && <br />}
      {line.split(PIECES).map((part, index) => (
        <Fragment key={index}>{piece(part)}</Fragment>
      ))}
    </Fragment>
  ));
