/*
 * Draws a task's comments with their replies under them, and lets users edit or delete their own.
 * The flat list is grouped by parent, flattened again into rows, and cut to the part that
 * useShownPart allows. Edits and deletions run as writes keyed by comment id, through the attempt
 * of the shared sending object, and then change the loaded comments in place.
 */
import { useKeptTexts, useShownPart, useWrites } from "@core";
import { Fragment, useEffect, useRef, useState } from "react";
import { useSpentBefore } from "../../../agents";
import { type CrewlineComment, deleteCrewlineComment, editCrewlineComment } from "../../../crewline";
import { usePutAside } from "../parts/use-put-aside";
import { CommentRow, isOwnComment } from "./comment-row";
import { MentionDispatchActions } from "./mention-dispatch-actions";
import { findMentionSource, isMentionDispatchFailure } from "./mentions";
import type { CommentSending } from "./use-comment-sending";
import type { TaskComments } from "./use-task-comments";

/**
 * An empty id means that no comment is being edited.
 */
const NOTHING = { id: "", text: "" };

export interface TaskCommentListProps {
  taskId: string;
  comments: TaskComments;
  sending: CommentSending;
  readOnly?: boolean;
}

/** Comments, each with its replies. */
export function TaskCommentList({ taskId, comments, sending, readOnly = false }: TaskCommentListProps) {
  const { fields: edited, change: write, clear } = useKeptTexts(`comment:${taskId}`, NOTHING);
  /** A change that was begun before a look elsewhere takes no focus. */
  const [openedId, setOpened] = useState("");
  const [isAside, setAside] = usePutAside(`comment:${taskId}`);
  const writes = useWrites();
  const list = comments.value ?? [];
  const spent = useSpentBefore(comments.value);
  const { postedId } = sending;
  // Sits on an empty span drawn right behind the posted comment. The effect scrolls to the element
  // before it, so nothing may come between the two.
  const posted = useRef<HTMLSpanElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new comment is looked for once it is drawn
  useEffect(() => {
    posted.current?.previousElementSibling?.scrollIntoView?.({ block: "nearest" });
  }, [postedId]);
  const top = list.filter(({ parentId }) => parentId === null);
  const replies = new Map(top.map(({ id }) => [id, [] as CrewlineComment[]]));
  for (const comment of list) if (comment.parentId) replies.get(comment.parentId)?.push(comment);
  // Only top comments carry at, their index in top and not in rows: A with two replies and then B
  // gives 0, none, none, 1. findMentionSource is given top and needs that index.
  const rows = top.flatMap((comment, at): { comment: CrewlineComment; at?: number }[] => [
    { comment, at },
    ...(replies.get(comment.id) ?? []).map((reply) => ({ comment: reply })),
  ]);
  // The number of rows needed to include the posted one: at index 4 it is 5, and when none is
  // found, -1 + 1 gives 0.
  const { shown, end } = useShownPart(rows.length, rows.findIndex(({ comment }) => comment.id === postedId) + 1);

  const save = () => {
    const { id } = edited;
    const text = edited.text.trim();
    // Saving an emptied text ends the edit without a call, and the comment stays as it was.
    if (!text) return write(NOTHING);
    const edit = async () => {
      // The edit is cleared only after the changed comment is in the list; if the call fails, the
      // written text remains.
      comments.put(await editCrewlineComment(id, text));
      clear();
    };
    void writes.write(id, () => sending.attempt("Edit failed", edit));
  };
  const remove = ({ id }: CrewlineComment) => {
    const drop = async () => {
      await deleteCrewlineComment(id);
      comments.remove(id);
    };
    void writes.write(id, () => sending.attempt("Delete failed", drop));
  };

  const row = (comment: CrewlineComment, at?: number) => {
    const isOwn = !readOnly && isOwnComment(comment);
    const { id, content, authorName = "comment" } = comment;
    const hasFailed = at !== undefined && !readOnly && isMentionDispatchFailure(comment);
    const source = hasFailed ? findMentionSource(top, at) : null;
    return (
      <Fragment key={id}>
        <CommentRow
          comment={comment}
          spent={spent.get(comment)}
          editing={
            !readOnly && !isAside && edited.id === id
              ? {
                  text: edited.text,
                  takesFocus: openedId === id,
                  isSaving: writes.running(id),
                  // Hands on the text alone: the id set by onEdit has to stand, since save reads
                  // it from there.
                  onChange: (text) => write({ text }),
                  onSave: save,
                  onCancel: () => write(NOTHING),
                  // An unchanged text is dropped, a changed one is kept out of sight until Edit is
                  // pressed again.
                  onPutAside: () => (edited.text === content ? write(NOTHING) : setAside(true)),
                }
              : undefined
          }
          onReply={readOnly || at === undefined ? undefined : () => sending.setReplyTo({ id, name: authorName })}
          onEdit={
            isOwn
              ? () => {
                  // For the same comment the text begun earlier is taken up again. Another comment
                  // replaces it, as one edit is kept per task.
                  if (edited.id !== id) write({ id, text: content });
                  setAside(false);
                  setOpened(id);
                }
              : undefined
          }
          onDelete={isOwn ? () => remove(comment) : undefined}
        >
          {source && (
            <MentionDispatchActions
              sourceContent={source}
              busy={sending.isPosting}
              onPost={(text) => void sending.sendAlone(text)}
            />
          )}
        </CommentRow>
        {id === postedId && <span ref={posted} />}
      </Fragment>
    );
  };
  return (
    <>
      {rows.slice(0, shown).map(({ comment, at }) => row(comment, at))}
      {end}
    </>
  );
}
