/*
 * Lays out the classic row's toolbar, which has more buttons than the hover toolbar and shares its
 * base props. It holds no state: the parent passes in what is saved, pinned or just copied, and
 * presses go back through the actions and callbacks. While the message is unsent, the buttons that
 * depend on its being stored are disabled, whereas deleting, copying the text and editing stay
 * usable.
 */
import { IconButton } from "@core";
import {
  Bookmark,
  Check,
  Copy,
  Ellipsis,
  Link,
  MessageSquareReply,
  Pencil,
  Pin,
  SmilePlus,
  Trash2,
} from "lucide-react";
import type { MessageToolbarProps } from "./message-hover-toolbar";
import { QuickReactions, Toolbar } from "./toolbar";

/**
 * Shown in this order. Each emoji also serves as the React key of its button, so none may appear
 * twice.
 */
const CLASSIC_QUICK_REACTIONS = ["✅", "👍", "❤️", "😂", "🔥"];

export interface ClassicMessageToolbarProps extends MessageToolbarProps {
  /**
   * Sets only the pressed state of the pin button; its wording comes separately in pinLabel, so
   * the two have to change together.
   */
  isPinned: boolean;
  pinLabel: string;
  /**
   * When false, the edit button is left out rather than disabled; canDelete works the same way.
   */
  canEdit: boolean;
  canDelete: boolean;
  /**
   * Changes only the label, which otherwise says that an admin is deleting. Whether the button is
   * there at all depends on canDelete.
   */
  isOwnDelete: boolean;
  /** What was copied just now. */
  copied: "link" | "text" | null;
}

export function ClassicMessageToolbar(props: ClassicMessageToolbarProps) {
  const { actions, isSaved, isSent, isPinned, copied, onMore } = props;
  // Shown only for a sent message, because an unsent one replaces it with "Message not sent yet".
  const linkLabel = copied === "link" ? "Link copied!" : "Copy link to message";
  return (
    <Toolbar isOpen={props.isOpen}>
      <QuickReactions
        emoji={CLASSIC_QUICK_REACTIONS}
        mine={props.mine}
        disabled={!isSent}
        tooltipOf={(emoji) => emoji}
        onToggle={props.onQuickReact}
      />
      <IconButton icon={SmilePlus} label="More reactions" disabled={!isSent} onClick={actions.addReaction} />
      <span className="sep" />
      <IconButton icon={Pin} label={props.pinLabel} aria-pressed={isPinned} disabled={!isSent} onClick={actions.pin} />
      {props.canDelete && (
        <IconButton
          icon={Trash2}
          label={props.isOwnDelete ? "Delete message" : "Delete message (admin)"}
          onClick={actions.remove}
        />
      )}
      <IconButton
        icon={Bookmark}
        label={isSaved ? "Remove bookmark" : "Bookmark message"}
        aria-pressed={isSaved}
        disabled={!isSent}
        onClick={actions.save}
      />
      <span className="sep" />
      <IconButton
        icon={copied === "link" ? Check : Link}
        label={isSent ? linkLabel : "Message not sent yet"}
        disabled={!isSent}
        onClick={actions.copyLink}
      />
      <IconButton
        icon={copied === "text" ? Check : Copy}
        label={copied === "text" ? "Text copied!" : "Copy message text"}
        onClick={actions.copyText}
      />
      {props.canEdit && <IconButton icon={Pencil} label="Edit message" onClick={actions.edit} />}
      <span className="sep" />
      <IconButton icon={MessageSquareReply} label="Reply in thread" disabled={!isSent} onClick={actions.reply} />
      <span className="sep" />
      <IconButton
        icon={Ellipsis}
        label="More actions"
        aria-haspopup="menu"
        aria-expanded={props.isMenuOpen}
        onClick={({ currentTarget }) => onMore(currentTarget)}
      />
    </Toolbar>
  );
}
