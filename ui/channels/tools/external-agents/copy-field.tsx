import { Button, useCopied } from "@core";

const COPIED_MS = 2000;

export interface CopyFieldProps {
  value: string;
  testId: string;
  /** What it is, such as "reply token". */
  label: string;
}

/** A text that belongs into another program, with the button that takes it there. */
export function CopyField({ value, testId, label }: CopyFieldProps) {
  const { copied, copy } = useCopied<"value">(COPIED_MS);
  return (
    <div className="copy-line">
      <code data-testid={testId}>{value}</code>
      <Button small aria-label={`Copy ${label}`} onClick={() => copy("value", value)}>
        {copied ? "Copied" : "Copy"}
      </Button>
    </div>
  );
}
