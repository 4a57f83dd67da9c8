import { Check, Copy } from "lucide-react";
import { IconButton } from "./icon-button";
import { useCopied } from "./use-copied";

const TICK_MS = 2000;

export interface CopyLineProps {
  text: string;
  /** What the button does, such as "Copy key". */
  label: string;
}

/** A text for elsewhere, with the button that takes it there. */
export function CopyLine({ text, label }: CopyLineProps) {
  const { copied, copy } = useCopied<"text">(TICK_MS);
  return (
    <div className="copy-line">
      <code>{text}</code>
      <IconButton
        icon={copied ? Check : Copy}
        size="sm"
        label={label}
        tooltip={copied ? "Copied" : label}
        onClick={() => copy("text", text)}
      />
    </div>
  );
}
