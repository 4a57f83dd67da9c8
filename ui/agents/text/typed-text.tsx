import { LONG_TEXT } from "@core";
import { type ReactNode, useMemo } from "react";
import { costOf, markdownPieces } from "./markdown-pieces";
import { MarkdownPieces } from "./markdown-pieces-view";
import { PlainText } from "./plain-text";

export interface TypedTextProps {
  text: string;
  /** What the texts above it in its list cost, as `useSpentBefore` tells. */
  spent?: number;
  /** The same with names marked in it. */
  children?: ReactNode;
}

/** Words that are no Markdown. What takes the browser long is laid out part by part, without marks. */
export function TypedText({ text, spent, children = text }: TypedTextProps) {
  const whole = useMemo(() => {
    const pieces = markdownPieces(text);
    const cost = costOf(pieces);
    const plain = text.length > LONG_TEXT || cost > 1 || pieces.some((piece) => piece.plain);
    return [{ text, definitions: "", plain, cost: plain ? 0 : cost }];
  }, [text]);
  return (
    <div className="text">
      <MarkdownPieces pieces={whole} spent={spent}>
        {({ plain }, index) =>
          plain ? (
            <PlainText key={index} text={text} />
          ) : (
            <p key={index} className="as-written">
              {children}
            </p>
          )
        }
      </MarkdownPieces>
    </div>
  );
}
