/*
 * Draws the classic heading of a thread with its reply count and a button that copies its link. It
 * keeps no state: the caller does the copying and says through linkCopied when to confirm it.
 */
import { Icon, IconButton } from "@core";
import { Link, MessageSquare } from "lucide-react";
import { replyCountText } from "./thread-replies";

export interface ClassicThreadHeaderProps {
  replyCount: number;
  /** False while the root is not sent: it has no link yet. */
  canCopyLink: boolean;
  linkCopied: boolean;
  onCopyLink: () => void;
}

export function ClassicThreadHeader({ replyCount, canCopyLink, linkCopied, onCopyLink }: ClassicThreadHeaderProps) {
  // Used only once the thread can be linked; until then the label gives the reason why the button
  // is disabled.
  const sentLabel = linkCopied ? "Link copied!" : "Copy link to thread";
  return (
    <>
      <Icon icon={MessageSquare} />
      <h2>Thread</h2>
      <span className="meta grow cut">{replyCountText(replyCount)}</span>
      <IconButton
        icon={Link}
        label={canCopyLink ? sentLabel : "Thread not sent yet"}
        disabled={!canCopyLink}
        onClick={onCopyLink}
      />
    </>
  );
}
