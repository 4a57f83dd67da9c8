import { Button, IconButton } from "@core";
import { ArrowDown, X } from "lucide-react";
import { newMessagesPillText } from "./reply-texts";
import "./reactions.css";

export interface NewMessagesPillProps {
  /** How many came while the reader was elsewhere in the list. */
  count: number;
  /** Not all of them are loaded. */
  isMore: boolean;
  onJump: () => void;
  onDismiss: () => void;
}

export const NewMessagesPill = ({ count, isMore, onJump, onDismiss }: NewMessagesPillProps) => (
  <div className="new-messages" role="status">
    <Button kind="quiet" icon={ArrowDown} onClick={onJump}>
      {newMessagesPillText(count, isMore)}
    </Button>
    <IconButton icon={X} label="Dismiss and mark as read" onClick={onDismiss} />
  </div>
);
