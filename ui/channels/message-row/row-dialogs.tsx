/*
 * Turns the single dialog value of a row into the dialog for its kind, so at most one is open per
 * row. The kinds that need more than the message, such as a task's choices, a picture or a member,
 * carry it in that value. Closing goes back to the row through onClose, while deleting and
 * creating a task start from here.
 */
import { ConfirmDialog, cutText, showToast } from "@core";
import { createCrewlineTask, showTask } from "../../crewline";
import { ForwardMessageDialog, SaveToListDialog } from "../forward";
import { MemberProfileCard } from "../members";
import { cleanMessageText, fileNamesOf, titleLineOf } from "../record";
import { CrewlineTaskModal, messageTaskDescription } from "../task-dialog";
import { automationSlot } from "./automation-slot";
import { PictureLightbox } from "./message-attachments";
import type { MessageRowProps } from "./message-row-props";
import type { RowDialog } from "./row-state";

/**
 * Bounds only the proposed title; the description starts with the whole text.
 */
const TASK_TITLE_LENGTH = 120;

const OWN_MESSAGE = "This message will be permanently deleted from the channel. This cannot be undone.";
const OTHERS_MESSAGE = "You're deleting someone else's message (channel admin). This cannot be undone.";
const REPLIES_GO = "The replies to it, also those of others, go with it.";

export interface RowDialogsProps {
  dialog: RowDialog;
  props: MessageRowProps;
  onClose: () => void;
}

/** The dialogs that a message's actions open. */
export function RowDialogs({ dialog, props, onClose }: RowDialogsProps) {
  const { message, channelSlug = "", currentUserId, onlineUserIds } = props;
  const { id, content, replyCount } = message;
  // A message of nothing but files leaves no words, so their names stand in for the list entry and
  // the task.
  const text = cleanMessageText(content) || fileNamesOf(message);
  switch (dialog.kind) {
    // For somebody else's message with 2 replies the text is OTHERS_MESSAGE, a space and
    // REPLIES_GO. With 0 replies the second part is false and is filtered out.
    case "delete":
      return (
        <ConfirmDialog
          open
          variant="destructive"
          title="Delete message?"
          message={[props.isOwn ? OWN_MESSAGE : OTHERS_MESSAGE, replyCount > 0 && REPLIES_GO].filter(Boolean).join(" ")}
          confirmLabel="Delete"
          onCancel={onClose}
          onConfirm={() => {
            // Closes first, so the dialog does not stay open while the deletion runs; its result
            // is not awaited.
            onClose();
            void props.onDelete?.(id);
          }}
        />
      );
    case "forward":
      return <ForwardMessageDialog message={message} sourceChannelSlug={channelSlug} onClose={onClose} />;
    case "saveToList":
      return <SaveToListDialog channelSlug={channelSlug} messageId={id} messageContent={text} onClose={onClose} />;
    // Draws nothing while the slot has no Dialog; the action that leads here is offered only when
    // there is one.
    case "automate":
      return (
        automationSlot.Dialog && <automationSlot.Dialog channelSlug={channelSlug} message={message} onClose={onClose} />
      );
    case "createTask":
      return (
        <CrewlineTaskModal
          mode="create"
          agents={dialog.choices.agents}
          boards={dialog.choices.boards}
          defaultTitle={cutText(titleLineOf(text), TASK_TITLE_LENGTH)}
          defaultDescription={text}
          onClose={onClose}
          onSubmit={async (fields) => {
            // This id is that of the new task and hides the message's own, so the toast opens the
            // task. If the creation fails, the error goes on to the modal and no toast appears.
            const { id, key } = await createCrewlineTask({
              ...fields,
              description: messageTaskDescription(fields.description, channelSlug, message),
            });
            // Nothing else in the channel shows it.
            showToast(`${key ?? "The task"} was created`, {
              tone: "ok",
              action: { label: "Open", run: () => showTask(id) },
            });
          }}
        />
      );
    case "image":
      return <PictureLightbox file={dialog.file} onClose={onClose} />;
    // Without a set of online users the member is shown as not online.
    case "profile":
      return (
        <MemberProfileCard
          member={dialog.member}
          anchorRect={dialog.anchor}
          isOnline={onlineUserIds?.has(dialog.member.member_id) === true}
          currentUserId={currentUserId}
          cues={props.skin === "new"}
          onClose={onClose}
        />
      );
  }
}
