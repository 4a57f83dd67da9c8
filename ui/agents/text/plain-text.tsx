import { TextParts } from "@core";
import type { Ref } from "react";

/** A text of a message as it was written. */
export function PlainText({ text, ref }: { text: string; ref?: Ref<HTMLParagraphElement> }) {
  return (
    <p ref={ref} className="as-written">
      <TextParts text={text} />
    </p>
  );
}
