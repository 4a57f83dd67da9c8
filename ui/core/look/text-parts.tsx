import { Fragment, type ReactNode } from "react";
import { holdsUpWindow } from "../text-guards";

/** In a longer text each change of letters, such as Greek beside Latin ones, costs the browser something for every line. */
export const LONG_TEXT = 10_000;
/** Up to so many characters, cut where a line or a word ends. */
const PARTS = /.{1,1000}(?:\n|$)|.{1,1000} |[!-~]{1000,4000}|.{1,1000}/gsu;

interface TextPartsProps {
  text: string;
  children?: (words: string) => ReactNode;
}

/**
 * A text as it was written, and as it is copied. A long one is laid out part by part as it comes into view: some letters take
 * the browser long. `children` shows the words of a part, where they aren't plain.
 */
export function TextParts({ text, children = (words) => words }: TextPartsProps) {
  const parts = text.match(PARTS) ?? [];
  if (parts.length < 2) return children(text);
  return parts.map((part, index) => {
    // Where blanks collapse, the last one inside would be gone from what is copied, and an empty line from what is seen.
    const words = part.trimEnd();
    return (
      <Fragment key={index}>
        <span className="written-part">{children(words)}</span>
        {part.slice(words.length)}
      </Fragment>
    );
  });
}

/** Code, whose lines run on. Those that would hold up the window are broken. */
export const CodeText = ({ text }: { text: string }) =>
  holdsUpWindow(text) ? (
    <span className="broken-lines">
      <TextParts text={text} />
    </span>
  ) : (
    text
  );
