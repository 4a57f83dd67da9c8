import { Button } from "@core";
import { type ReactNode, useState } from "react";

const MANY_CHARACTERS = 5_000;
const MANY_LINES = 50;
/** More than shows of a folded text. To read and lay out all of it would take seconds in a channel that is full of them. */
const FOLDED_CHARACTERS = 3_000;

export const isLongText = (text: string): boolean =>
  text.length > MANY_CHARACTERS || text.split("\n", MANY_LINES + 1).length > MANY_LINES;

/** A log that somebody pasted does not push the rest of the channel away. */
export function LongText({ children: draw }: { children: (most?: number) => ReactNode }) {
  const [isWhole, setWhole] = useState(false);
  return (
    <>
      <div className={isWhole ? "long-text" : "long-text folded"}>{draw(isWhole ? undefined : FOLDED_CHARACTERS)}</div>
      <Button kind="quiet" small aria-expanded={isWhole} onClick={() => setWhole(!isWhole)}>
        {isWhole ? "Show less" : "Show more"}
      </Button>
    </>
  );
}
