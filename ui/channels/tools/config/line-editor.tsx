import { beginningOf, holdsUpWindow, TextBox } from "@core";
import { memo, useEffect, useRef } from "react";

export interface LineEditorProps {
  /** Names the text. */
  label: string;
  text: string;
  /** Where the cursor is brought, if anywhere. */
  cursorAt: number | null;
  readOnly: boolean;
  onChange: (text: string) => void;
}

const HEADING = /^#{1,6} /;

/** Only the one that is written in is drawn anew: there may be thousands. */
const Line = memo(({ text }: { text: string }) => (
  <div className={HEADING.test(text) ? "heading" : undefined}>
    {(holdsUpWindow(text) ? beginningOf(text) : text) || "\u200b"}
  </div>
));

/** A plain text with numbered lines. The lines are drawn; the field over them is only written in. */
export function LineEditor({ label, text, cursorAt, readOnly, onChange }: LineEditorProps) {
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => {
    if (cursorAt === null) return;
    // Not selected: the next key would take it away.
    field.current?.setSelectionRange(cursorAt, cursorAt);
    field.current?.focus();
  }, [cursorAt]);
  return (
    <div className="config-lines">
      <div className="config-text">
        <div aria-hidden>
          {text.split("\n").map((line, index) => (
            <Line key={index} text={line} />
          ))}
        </div>
        <TextBox
          ref={field}
          aria-label={label}
          wrap="off"
          spellCheck={false}
          readOnly={readOnly}
          value={text}
          onChange={(event) => onChange(event.target.value)}
        />
      </div>
    </div>
  );
}
