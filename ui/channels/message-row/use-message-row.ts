import { canActAsAdmin, writeOn } from "@core";
import { type KeyboardEvent, useCallback, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { isCrewlineConfigured } from "../../crewline";
import { canRunAction, type MessageRowActions, messageShortcutAction } from "../message-actions";
import { shownReactions, showReaction } from "../reactions";
import { createTaskRoomFromMessage } from "../task-room";
import { automationSlot } from "./automation-slot";
import type { MessageRowProps } from "./message-row-props";
import { isMessageSent } from "./message-state";
import { pickerAnchor, type RowDialog, type RowPopup } from "./row-state";
import { useCopy } from "./use-copy";
import { useMessageEdit } from "./use-message-edit";
import { useTaskPreparation } from "./use-task-preparation";

/** What a message's row can do, and what it has open. */
export function useMessageRow(props: MessageRowProps, hasBlocks: boolean) {
  const { message, isOwn = false, canModerate = false, channelSlug = "", skin = "classic" } = props;
  const { onOpenThread, onMarkUnread, onReact, onUnreact } = props;
  const { id, authorType, sendStatus } = message;
  const reactions = shownReactions(message);
  const [, drawAnew] = useState<object>();
  const row = useRef<HTMLElement>(null);
  const [popup, setPopup] = useState<RowPopup | null>(null);
  const [dialog, setDialog] = useState<RowDialog | null>(null);

  const isSent = isMessageSent(message);
  const edit = useMessageEdit(channelSlug, message, props.onEdit, row);
  const copy = useCopy(message, channelSlug, isSent);
  const task = useTaskPreparation((choices) => openDialog({ kind: "createTask", choices }));

  const closeAll = () => {
    setPopup(null);
    task.cancel();
  };
  const lastDialog = useRef<RowDialog["kind"] | null>(null);
  useEffect(() => {
    const closed = dialog ? null : lastDialog.current;
    // The dialog has given the focus back by then. A picture or a profile was only looked at, and its button keeps it.
    const wasLook = closed === "image" || closed === "profile";
    const focused = document.activeElement;
    if (closed && (wasLook ? focused === row.current : row.current?.contains(focused))) writeOn(row.current);
    lastDialog.current = dialog?.kind ?? null;
  }, [dialog]);

  /** What floats at the row goes first and gives the focus back, so that the dialog can do the same in its turn. */
  const openDialog = (next: RowDialog) => {
    flushSync(closeAll);
    setDialog(next);
  };
  /** Opens it, or closes it when it is open. */
  const toggle = (kind: RowPopup["kind"], anchor: Element) => {
    closeAll();
    if (popup?.kind !== kind) setPopup({ kind, anchor });
  };

  const actions: MessageRowActions = {
    addReaction: () => row.current && toggle("picker", pickerAnchor(row.current)),
    reply: onOpenThread && (() => onOpenThread(message)),
    forward: () => openDialog({ kind: "forward" }),
    save: () => (message.isBookmarked ? props.onUnbookmark : props.onBookmark)?.(id),
    markUnread: onMarkUnread && isSent ? () => onMarkUnread(id) : undefined,
    copyLink: copy.copyLink,
    copyText: copy.copyText,
    pin: () => (message.isPinned ? props.onUnpin : props.onPin)?.(id),
    edit: () => {
      closeAll();
      edit.start();
    },
    saveToList: () => openDialog({ kind: "saveToList" }),
    createTask: task.prepare,
    createTaskRoom: () => void createTaskRoomFromMessage(channelSlug, message),
    automateEvent:
      canModerate && automationSlot.Dialog && canActAsAdmin() ? () => openDialog({ kind: "automate" }) : undefined,
    remove: () => openDialog({ kind: "delete" }),
  };

  const mine = new Set(
    reactions.filter(({ users }) => users.some((user) => user === props.currentUserId)).map(({ emoji }) => emoji),
  );
  const giveReaction = (emoji: string, isGiven = true) => {
    if (!(isGiven ? onReact : onUnreact)?.(id, emoji) || !props.currentUserId) return;
    showReaction(message, emoji, props.currentUserId, isGiven);
    drawAnew({});
  };
  const toggleReaction = (emoji: string) => giveReaction(emoji, !mine.has(emoji));

  const onKeyDown = (event: KeyboardEvent) => {
    if (skin !== "new" || event.target !== event.currentTarget || edit.draft !== null) return;
    const name = messageShortcutAction(event);
    const action = name && canRunAction(name, isSent) ? actions[name] : undefined;
    if (!action) return;
    event.preventDefault();
    action();
  };

  const isEditable = Boolean(props.onEdit) && isOwn && authorType === "user" && !hasBlocks;
  return {
    row,
    popup,
    dialog,
    setDialog,
    // A dialog that was given up while it saved may answer when another one is open.
    closeDialog: useCallback(() => setDialog((open) => (open === dialog ? null : open)), [dialog]),
    closeAll,
    toggle,
    edit,
    copied: copy.copied,
    isPreparingTask: task.isPreparing,
    /** Something floats at the row or is being said there: its tools stay. */
    isBusy: popup !== null || dialog !== null || copy.copied !== null || task.isPreparing,
    actions,
    mine,
    reactions,
    pickReaction(emoji: string) {
      giveReaction(emoji);
      closeAll();
    },
    toggleReaction,
    onKeyDown,
    isSent,
    canEdit: isEditable && isSent,
    // A message that could not be sent can only be taken away.
    canDelete: (isOwn || canModerate) && (isSent || sendStatus === "failed"),
    canCreateTask: isCrewlineConfigured(),
  };
}

export type MessageRowState = ReturnType<typeof useMessageRow>;
