import { Button } from "@core";
import { type ReactNode, useState } from "react";

const MANY_CHARACTERS = 5_000;
const MANY_LINES = 50;

export const isLongText = (text: string): boolean =>
  text.length > MANY_CHARACTERS || text.split("\n", MANY_LINES + 1).length > MANY_LINES;

/** A log that somebody pasted does not push the rest of the channel away. */
export function LongText({ children }: { children: ReactNode }) {
  const [isWhole, setWhole] = useState(false);
  return (
    <>
      <div className={isWhole ? "long-text" : "long-text folded"}>{children}</div>
      <Button kind="quiet" small aria-expanded={isWhole} onClick={() => setWhole(!isWhole)}>
        {isWhole ? "Show less" : "Show more"}
      </Button>
    </>
  );
}
