import type { Ref } from "react";

/** Up to so many characters, cut where a line or a word ends. */
const PARTS = /.{1,1000}(?:\n|$)|.{1,1000} |.{1,1000}/gsu;

/** A text as it was written. A long one is laid out part by part as it comes into view: some letters take the browser long. */
export function PlainText({ text, ref }: { text: string; ref?: Ref<HTMLParagraphElement> }) {
  const parts = text.match(PARTS) ?? [];
  return (
    <p ref={ref} className="as-written">
      {parts.length > 1
        ? parts.map((part, index) => (
            <span key={index} className="written-part">
              {part}
            </span>
          ))
        : text}
    </p>
  );
}
