import { Button } from "@core";
import { type ReactNode, useState } from "react";
import "./long-text.css";

const MANY_CHARACTERS = 5_000;
const MANY_LINES = 50;
/** More than shows of a folded text. To read and lay out all of it would take seconds in a channel that is full of them. */
const FOLDED_CHARACTERS = 3_000;

/** How many characters of a text are drawn until somebody asks for more. */
export const mostAtFirst = (text: string): number => {
  const isLong = text.length > MANY_CHARACTERS || text.split("\n", MANY_LINES + 1).length > MANY_LINES;
  return isLong ? FOLDED_CHARACTERS : Number.POSITIVE_INFINITY;
};

export interface LongTextProps {
  text: string;
  /** Draws its first `most` characters. */
  children: (most: number) => ReactNode;
}

/** A log that somebody pasted does not push away what stands below it. A short text is drawn as it is. */
export function LongText({ text, children: draw }: LongTextProps) {
  const [isWhole, setWhole] = useState(false);
  const most = mostAtFirst(text);
  if (most === Number.POSITIVE_INFINITY) return draw(most);
  return (
    <>
      <div className={isWhole ? "long-text" : "long-text folded"}>
        {draw(isWhole ? Number.POSITIVE_INFINITY : most)}
      </div>
      <Button kind="quiet" small aria-expanded={isWhole} onClick={() => setWhole(!isWhole)}>
        {isWhole ? "Show less" : "Show more"}
      </Button>
    </>
  );
}
