import { type ReactNode, useMemo } from "react";
import { costOf, markdownPieces } from "./markdown-pieces";
import { PlainText } from "./plain-text";

export interface TypedTextProps {
  text: string;
  /** What the texts above it in its list cost, as `useSpentBefore` tells. */
  spent?: number;
  /** The same with names marked in it. */
  children?: ReactNode;
}

/** Words that are no Markdown. What takes the browser long is laid out part by part, without marks. */
export function TypedText({ text, spent = 0, children = text }: TypedTextProps) {
  const isCostly = useMemo(() => {
    const pieces = markdownPieces(text);
    return pieces.some(({ plain }) => plain) || spent + costOf(pieces) > 1;
  }, [text, spent]);
  return <div className="text">{isCostly ? <PlainText text={text} /> : <p className="as-written">{children}</p>}</div>;
}
