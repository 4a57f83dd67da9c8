/*
 * Draws one conversation as a sidebar row and swaps its name for a text field while it is renamed.
 * The list says what is active, busy or renamed, and clicks go back to it through the `actions`
 * box, read at the moment of the click. During a rename the row gives up its buttons, its menu
 * handlers and its click, so that none of them gets in the way of the field. The field reports its
 * end in one place, on blur, whichever key or click led there.
 */
import { isComposingKeyEvent, type RowMenuControls } from "@core";
import { Archive, MessageSquare, Pin, PinOff, Trash2 } from "lucide-react";
import { type KeyboardEvent, memo, type RefObject, useRef } from "react";
import { MoreActionsButton, RowButton } from "../rows/row-buttons";
import { SidebarRow } from "../rows/sidebar-row";
import { type Conversation, conversationName } from "./conversation";

/**
 * Caps what can be typed, counted in UTF-16 units, so one emoji takes two or more. A longer title
 * that is already there is not cut by it.
 */
const TITLE_LIMIT = 200;

/** What the rows ask their list to do. */
export interface ConversationActions {
  select: (conversation: Conversation) => void;
  togglePin: (conversation: Conversation) => void;
  archive: (conversation: Conversation) => void;
  /**
   * Only brings up the question, while `archive` acts at once.
   */
  askDelete: (conversation: Conversation) => void;
  /** Null leaves the title as it is. */
  endRename: (conversation: Conversation, text: string | null) => void;
}

export interface ConversationRowProps {
  conversation: Conversation;
  active: boolean;
  /**
   * True for one row at a time, as the list keeps a single id.
   */
  isRenaming: boolean;
  isMenuOpen: boolean;
  /** A change of it runs. */
  busy: boolean;
  controls: RowMenuControls;
  /** The list's latest, in a box that stays the same: a row is not drawn again for them. */
  actions: RefObject<ConversationActions>;
}

export const ConversationRow = memo(function ConversationRow(props: ConversationRowProps) {
  const { conversation, active, isRenaming, isMenuOpen, busy, controls, actions } = props;
  const { id, status, unread } = conversation;
  // Used for the label, the tooltip and the names of the buttons; the title field starts from the
  // raw `title` instead.
  const name = conversationName(conversation);
  const isPinned = status === "pinned";
  return (
    <SidebarRow
      icon={isPinned ? Pin : MessageSquare}
      label={
        isRenaming ? (
          <TitleField conversation={conversation} onEnd={(text) => actions.current.endRename(conversation, text)} />
        ) : (
          <span title={name}>{name}</span>
        )
      }
      aria-label={unread ? `${name}, unread` : name}
      aria-busy={busy || undefined}
      active={active}
      unread={unread}
      data-convo-id={id}
      trailing={unread && <span className="dot" role="img" aria-label="Unread" />}
      actions={
        isRenaming
          ? undefined
          : () => (
              <>
                <RowButton
                  icon={isPinned ? PinOff : Pin}
                  tooltip={isPinned ? "Unpin" : "Pin"}
                  label={`${isPinned ? "Unpin" : "Pin"} ${name}`}
                  tabStop={false}
                  disabled={busy}
                  onClick={() => actions.current.togglePin(conversation)}
                />
                <RowButton
                  icon={Archive}
                  tooltip="Archive"
                  label={`Archive ${name}`}
                  tabStop={false}
                  disabled={busy}
                  onClick={() => actions.current.archive(conversation)}
                />
                <RowButton
                  icon={Trash2}
                  tooltip="Delete"
                  label={`Delete ${name}`}
                  tabStop={false}
                  disabled={busy}
                  onClick={() => actions.current.askDelete(conversation)}
                />
                <MoreActionsButton id={id} name={name} open={isMenuOpen} controls={controls} />
              </>
            )
      }
      onClick={() => isRenaming || actions.current.select(conversation)}
      {...(isRenaming ? {} : controls.onRow(id))}
    />
  );
});

interface TitleFieldProps {
  conversation: Conversation;
  /**
   * Gets the text as it was typed, untrimmed and maybe empty, or null after Escape. What is worth
   * saving is for the list to decide.
   */
  onEnd: (text: string | null) => void;
}

/** Leaving the field saves what it holds; Escape leaves the title as it was. */
function TitleField({ conversation, onEnd }: TitleFieldProps) {
  // A ref and not state: blur follows within the same key press, before another render could bring
  // a new value to its handler.
  const cancelled = useRef(false);
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    // While an input method composes, both keys belong to it: an Enter that picks a candidate must
    // not end the rename.
    if (isComposingKeyEvent(event.nativeEvent) || (event.key !== "Enter" && event.key !== "Escape")) return;
    event.preventDefault();
    // The field lies inside the row, so the key would otherwise go on to the handlers around it.
    event.stopPropagation();
    // Has to be set before the focus moves, since `focus()` on the row fires the field's blur at
    // once, and `onBlur` reads this.
    cancelled.current = event.key === "Escape";
    // Ends the rename by way of the blur and keeps the keyboard user on the row. With "Plans"
    // typed, Enter hands "Plans" to `onEnd`, and Escape hands it null.
    event.currentTarget.closest<HTMLElement>("[data-convo-id]")?.focus();
  };
  return (
    <input
      className="title-field"
      aria-label="Conversation name"
      // biome-ignore lint/a11y/noAutofocus: the user has just asked to rename it
      autoFocus
      maxLength={TITLE_LIMIT}
      defaultValue={conversation.title}
      onFocus={({ target }) => target.select()}
      onKeyDown={onKeyDown}
      onBlur={({ target }) => onEnd(cancelled.current ? null : target.value)}
    />
  );
}
