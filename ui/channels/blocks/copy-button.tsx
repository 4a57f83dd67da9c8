import { Icon } from "@core";
import { Check } from "lucide-react";
import { RichBlockButton } from "../../agents";
import { useBrief } from "../thread/use-brief";
import { blockIcon } from "./block-icons";
import type { BlockButton } from "./message-block";

const COPIED_MS = 1_600;

export function CopyButton({ button }: { button: BlockButton }) {
  const [isCopied, showCopied] = useBrief<boolean>(COPIED_MS);
  const icon = isCopied ? Check : blockIcon(button.icon);
  const copy = () => {
    // A clipboard that refuses leaves the button as it was.
    navigator.clipboard?.writeText(button.value ?? "").then(
      () => showCopied(true),
      () => undefined,
    );
  };
  return (
    <RichBlockButton variant={button.style} onClick={copy}>
      {icon && <Icon icon={icon} size="sm" />}
      {isCopied ? "Copied" : button.text}
    </RichBlockButton>
  );
}
