import { Button, IconButton, Tooltip } from "@core";
import { Sparkles } from "lucide-react";
import type { AskAgentItem } from "../record";

export type AskAbout = (item: AskAgentItem) => void;

/** What is collected carries no id of its author: the question goes to the agent that takes all others. */
export const askItem = (
  subject: NonNullable<AskAgentItem["subject"]>,
  content: string,
  authorName: string,
): AskAgentItem => ({ subject, content, authorName, authorId: "", authorType: "user" });

export interface AskAgentButtonProps {
  label: string;
  item: AskAgentItem;
  /** Absent where no agent can be asked. */
  onAsk: AskAbout | undefined;
  /** On a picture there is room for the sign only. */
  isSmall?: boolean;
}

export function AskAgentButton({ label, item, onAsk, isSmall }: AskAgentButtonProps) {
  if (!onAsk) return null;
  const ask = () => onAsk(item);
  if (isSmall) {
    return <IconButton icon={Sparkles} label={label} tooltip="Ask an agent about this file" onClick={ask} />;
  }
  return (
    <Tooltip label={label}>
      <Button kind="quiet" small icon={Sparkles} aria-label={label} onClick={ask}>
        Ask agent
      </Button>
    </Tooltip>
  );
}
