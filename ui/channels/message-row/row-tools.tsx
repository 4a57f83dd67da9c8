/*
 * Draws a row's toolbar and the popup that is open at it, in the look that the skin names. Neither
 * look keeps state of its own: the popup, the actions and the permissions come from useMessageRow.
 * A toolbar button hands itself to state.toggle as the anchor, and the next render puts the menu
 * or the picker there. The main menu has the kind "menu" in the new look and "more" in the classic
 * one; "picker" serves both.
 */
import { Menu } from "@core";
import { CompactEmojiPicker, EmojiPopoverLayer } from "../emoji";
import {
  ClassicMessageToolbar,
  ClassicMoreMenu,
  MessageHoverToolbar,
  MORE_BUTTON_SELECTOR,
  messageMenuItems,
  pinActionLabel,
  RowPopover,
} from "../message-actions";
import type { MessageRowProps } from "./message-row-props";
import type { MessageRowState } from "./use-message-row";

const COPIED_NOTES = { link: "Link copied", text: "Message copied" };

/**
 * An anchor may be any Element, an SVG one included, but only an HTMLElement is handed on as the
 * place for the focus to return to.
 */
const asElement = (anchor: Element): HTMLElement | null => (anchor instanceof HTMLElement ? anchor : null);

export interface RowToolsProps {
  props: MessageRowProps;
  state: MessageRowState;
  /**
   * Needed here only for the wording of the pin action.
   */
  hasBlocks: boolean;
}

/** The toolbar of a row and what it opens. It is there only while the row is in hand. */
export const RowTools = (row: RowToolsProps) =>
  row.props.skin === "new" ? <NewRowTools {...row} /> : <ClassicRowTools {...row} />;

function NewRowTools({ props, state, hasBlocks }: RowToolsProps) {
  const { message, onAskAgent } = props;
  const { popup, actions, isSent, closeAll } = state;
  const isSaved = message.isBookmarked === true;
  // The preparation of a task goes before a copy. With "link" copied the note is "Link copied";
  // with nothing copied the expression yields null, which the toolbar's isOpen below relies on.
  const note = state.isPreparingTask ? "Preparing task…" : state.copied && COPIED_NOTES[state.copied];
  // The picker's anchor may have left the document by the time of a render, and then the row
  // itself is named for the focus to return to. Both popups close through closeAll, which also
  // calls off a task in preparation.
  return (
    <>
      <MessageHoverToolbar
        actions={actions}
        mine={state.mine}
        isSaved={isSaved}
        isSent={isSent}
        isOpen={popup !== null || note !== null}
        isMenuOpen={popup?.kind === "menu"}
        note={note}
        onQuickReact={state.toggleReaction}
        onAskAgent={onAskAgent && (() => onAskAgent(message))}
        onMore={(button) => state.toggle("menu", button)}
      />
      {popup?.kind === "menu" && (
        <Menu
          label="Message actions"
          anchor={popup.anchor}
          placement="bottom-end"
          returnFocusTo={asElement(popup.anchor)}
          ignoreSelector={MORE_BUTTON_SELECTOR}
          onClose={closeAll}
          items={messageMenuItems({
            isSaved,
            pinLabel: pinActionLabel(message.isPinned === true, hasBlocks),
            canCopyLink: isSent,
            canEdit: state.canEdit,
            canDelete: state.canDelete,
            isOwnDelete: props.isOwn === true,
            canCreateTask: state.canCreateTask,
            actions,
          })}
        />
      )}
      {popup?.kind === "picker" && (
        <EmojiPopoverLayer
          anchor={popup.anchor}
          placement="bottom-end"
          ignoreSelector='button[aria-label="Add reaction"]'
          returnFocusTo={popup.anchor.isConnected ? asElement(popup.anchor) : state.row.current}
          onPick={state.pickReaction}
          onClose={closeAll}
        />
      )}
    </>
  );
}

/**
 * One popover serves both kinds of popup here, and whatever is not the picker shows the menu.
 * Editing, pinning and deleting are offered through the toolbar's props, so the menu gets no
 * permissions for them.
 */
function ClassicRowTools({ props, state, hasBlocks }: RowToolsProps) {
  const { message } = props;
  const { popup, actions, isSent, closeAll } = state;
  const isPinned = message.isPinned === true;
  // An open dialog counts as open for this toolbar, where the new look counts a note instead. The
  // preparation of a task is passed to the menu rather than shown as a note.
  return (
    <>
      <ClassicMessageToolbar
        actions={actions}
        mine={state.mine}
        isSaved={message.isBookmarked === true}
        isSent={isSent}
        isOpen={popup !== null || state.dialog !== null}
        isMenuOpen={popup?.kind === "more"}
        isPinned={isPinned}
        pinLabel={pinActionLabel(isPinned, hasBlocks)}
        canEdit={state.canEdit}
        canDelete={state.canDelete}
        isOwnDelete={props.isOwn === true}
        copied={state.copied}
        onQuickReact={state.toggleReaction}
        onMore={(button) => state.toggle("more", button)}
      />
      {popup && (
        <RowPopover anchor={popup.anchor} onClose={closeAll}>
          {popup.kind === "picker" ? (
            <CompactEmojiPicker onSelect={state.pickReaction} onClose={closeAll} />
          ) : (
            <ClassicMoreMenu
              actions={actions}
              isSent={isSent}
              canCreateTask={state.canCreateTask}
              isPreparingTask={state.isPreparingTask}
              onClose={closeAll}
            />
          )}
        </RowPopover>
      )}
    </>
  );
}
