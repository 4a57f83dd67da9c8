/*
 * Draws a button that copies its value, or an empty text when it has none. While the copy is
 * fresh, a check and "Copied" stand in for its own icon and text.
 */
import { Icon, useCopied } from "@core";
import { Check } from "lucide-react";
import { RichBlockButton } from "../../agents";
import { blockIcon } from "./block-icons";
import type { BlockButton } from "./message-block";

const COPIED_MS = 1_600;

export function CopyButton({ button }: { button: BlockButton }) {
  const { copied, copy } = useCopied<"value">(COPIED_MS);
  const icon = copied ? Check : blockIcon(button.icon);
  return (
    <RichBlockButton variant={button.style} onClick={() => copy("value", button.value ?? "")}>
      {icon && <Icon icon={icon} size="sm" />}
      {copied ? "Copied" : button.text}
    </RichBlockButton>
  );
}
