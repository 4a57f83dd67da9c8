export interface LineEditorProps {
  /** Names the text. */
  label: string;
  text: string;
  readOnly: boolean;
  onChange: (text: string) => void;
}

const HEADING = /^#{1,6} /;

/** A plain text with numbered lines. The lines are drawn; the field over them is only written in. */
export const LineEditor = ({ label, text, readOnly, onChange }: LineEditorProps) => (
  <div className="config-lines">
    <div className="config-text">
      <div aria-hidden>
        {text.split("\n").map((line, index) => (
          <div key={index} className={HEADING.test(line) ? "heading" : undefined}>
            {line || "\u200b"}
          </div>
        ))}
      </div>
      <textarea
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
