import { Check, Copy } from "lucide-react";
import { useEffect, useState } from "react";
import { IconButton } from "../look";

const TICK_MS = 2000;

export interface CopyLineProps {
  text: string;
  /** What the button does, such as "Copy key". */
  label: string;
}

/** A text for elsewhere, with the button that takes it there. */
export function CopyLine({ text, label }: CopyLineProps) {
  const [isCopied, setCopied] = useState(false);
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setCopied(false), TICK_MS);
    return () => clearTimeout(timer);
  }, [isCopied]);
  const copy = () =>
    navigator.clipboard?.writeText(text).then(
      () => setCopied(true),
      // A clipboard that refuses leaves the button as it was; the text can be selected.
      () => undefined,
    );
  return (
    <div className="copy-line">
      <code className="output grow">{text}</code>
      <IconButton icon={isCopied ? Check : Copy} label={label} onClick={copy} />
    </div>
  );
}
