/*
 * Lays out the toolbar that appears on a message row and declares the props that the classic
 * toolbar extends. State comes in from the row, and every press goes back out through actions or a
 * callback. Reply and "Ask agent" appear only if their handlers are given, while buttons that need
 * a stored message are drawn but disabled until it is sent.
 */
import { IconButton } from "@core";
import { Bookmark, Compass, Ellipsis, Forward, MessageSquareReply, SmilePlus } from "lucide-react";
import type { MessageRowActions } from "./message-row-actions";
import { QuickReactions, Toolbar } from "./toolbar";

const NEW_QUICK_REACTIONS = ["✅", "👀", "🙌"];

/** Presses on it do not count as outside the menu that it opens. */
export const MORE_BUTTON_SELECTOR = '[aria-haspopup="menu"][aria-label="More actions"]';

export interface MessageToolbarProps {
  actions: MessageRowActions;
  /** The emoji that the user has reacted with. */
  mine: ReadonlySet<string>;
  isSaved: boolean;
  /** False until the message is stored. */
  isSent: boolean;
  /** Something that the row has opened is on show. */
  isOpen: boolean;
  /**
   * Reported as aria-expanded on the "More actions" button only. It does not keep the toolbar on
   * show; isOpen does that.
   */
  isMenuOpen: boolean;
  /**
   * Serves for adding and for removing: the button passes just the emoji, and whether it is in
   * mine tells which of the two is meant.
   */
  onQuickReact: (emoji: string) => void;
  /**
   * Receives the button itself through currentTarget, even if the press landed on the icon inside
   * it, so it can serve as an anchor.
   */
  onMore: (button: HTMLElement) => void;
}

export interface MessageHoverToolbarProps extends MessageToolbarProps {
  /**
   * Announced as a status beside the buttons; null or an empty text draws nothing.
   */
  note: string | null;
  onAskAgent?: () => void;
}

export function MessageHoverToolbar(props: MessageHoverToolbarProps) {
  const { actions, mine, isSaved, isSent, isOpen, isMenuOpen, note, onQuickReact, onAskAgent, onMore } = props;
  return (
    <Toolbar isOpen={isOpen} note={note}>
      <QuickReactions emoji={NEW_QUICK_REACTIONS} mine={mine} disabled={!isSent} onToggle={onQuickReact} />
      <IconButton icon={SmilePlus} label="Add reaction" disabled={!isSent} onClick={actions.addReaction} />
      <span className="sep" />
      {actions.reply && (
        <IconButton icon={MessageSquareReply} label="Reply in thread" disabled={!isSent} onClick={actions.reply} />
      )}
      <IconButton icon={Forward} label="Forward message" onClick={actions.forward} />
      <IconButton
        icon={Bookmark}
        label={isSaved ? "Remove from saved" : "Save for later"}
        aria-pressed={isSaved}
        disabled={!isSent}
        onClick={actions.save}
      />
      {onAskAgent && (
        <IconButton
          icon={Compass}
          label="Ask agent"
          tooltip="Ask agent about this message"
          disabled={!isSent}
          onClick={onAskAgent}
        />
      )}
      <IconButton
        icon={Ellipsis}
        label="More actions"
        aria-haspopup="menu"
        aria-expanded={isMenuOpen}
        onClick={({ currentTarget }) => onMore(currentTarget)}
      />
    </Toolbar>
  );
}
