/*
 * Draws one comment of a task, either as text or as an editor, and tells whether a comment belongs
 * to the signed-in user. The row keeps no state: the parent passes the comment, the draft and the
 * callbacks, and each action goes back up through those. Passing `editing` swaps the text for the
 * editor and hides the tools and `children`, while reactions and attachments stay in view. The
 * ownership test stands apart from the row, which goes only by the callbacks it gets.
 */
import { AgentRing, Avatar, Button, getUserData, IconButton, useEscape } from "@core";
import { MessageSquareReply, Pencil, Trash2 } from "lucide-react";
import type { ReactNode } from "react";
import type { CrewlineComment } from "../../../crewline";
import { MarkdownDescriptionEditor } from "../parts/markdown-editor";
import { shownTime } from "../parts/shown-time";
import { CommentAttachment, CommentReactions } from "./comment-attachments";
import { CommentText } from "./comment-text";

/** Where both ids are known, a namesake's comment is not one's own. */
export function isOwnComment({ authorType, authorId, authorName }: CrewlineComment): boolean {
  const me = getUserData();
  // Agents and the system are ruled out before any name is compared, so an agent that bears the
  // user's name does not count as the user. Without user data nothing is one's own.
  if (authorType === "agent" || authorType === "system" || !me) return false;
  // With ids "u1" and "u2" the answer is false here, even if both are called Ada. The names below
  // count only when one of the ids is missing.
  if (authorId && me.id) return authorId === me.id;
  const name = me.name || me.email;
  // The `Boolean(name)` check keeps a user with neither name nor email from matching a comment
  // whose author name is missing or empty too.
  return Boolean(name) && authorName === name;
}

/**
 * The draft lives with the parent: `text` is what the editor shows, and `onChange` has to bring
 * the next value back through it.
 */
export interface CommentEditing {
  text: string;
  takesFocus: boolean;
  isSaving: boolean;
  onChange: (text: string) => void;
  onSave: () => void;
  onCancel: () => void;
  /** What was changed stays for the next time. */
  onPutAside: () => void;
}

export interface CommentRowProps {
  comment: CrewlineComment;
  /** What the comments above it cost. */
  spent?: number;
  /** Given while this comment is being changed. */
  editing?: CommentEditing;
  /** Absent where nothing can be written. */
  onReply?: () => void;
  /**
   * Each tool button is drawn only if its callback is given; with none of the three the tool bar
   * is left out.
   */
  onEdit?: () => void;
  onDelete?: () => void;
  children?: ReactNode;
}

export function CommentRow(props: CommentRowProps) {
  const { comment, spent, editing, onReply, onEdit, onDelete, children } = props;
  // The defaults cover a comment that comes without these lists, since `.length` and `.map` are
  // used on them below.
  const { authorType, authorId, createdAt, isEdited, reactions = [], attachments = [] } = comment;
  const name = comment.authorName || "Unknown";
  const isAgent = authorType === "agent";
  const isReply = comment.parentId !== null;
  const Face = isAgent ? AgentRing : Avatar;
  // Escape puts the draft aside instead of cancelling, so a stray key press does not go the way of
  // the Cancel button.
  useEscape(editing !== undefined, () => editing?.onPutAside());
  return (
    <article className={isReply ? "msg task-reply" : "msg"} aria-label={`Comment by ${name}`}>
      <Face
        id={authorId}
        name={name}
        size={isReply ? "sm" : "md"}
        className={authorType === "system" ? "system" : undefined}
      />
      <div className="msg-body">
        <div className="msg-head">
          <span className={isAgent ? "author bot" : "author"}>{name}</span>
          {isAgent && <span className="meta">Agent</span>}
          <time className="meta" dateTime={createdAt}>
            {shownTime(createdAt)}
          </time>
          {isEdited && <span className="meta">(edited)</span>}
        </div>
        {editing ? (
          <>
            <MarkdownDescriptionEditor
              label="Comment"
              rows={3}
              autoFocus={editing.takesFocus}
              value={editing.text}
              onChange={editing.onChange}
            />
            <div className="acts">
              <Button small busy={editing.isSaving} onClick={editing.onSave}>
                Save
              </Button>
              <Button small kind="quiet" onClick={editing.onCancel}>
                Cancel
              </Button>
            </div>
          </>
        ) : (
          <CommentText text={comment.content} spent={spent} />
        )}
        {reactions.length > 0 && <CommentReactions reactions={reactions} />}
        {attachments.map((attachment, at) => (
          <CommentAttachment key={at} attachment={attachment} />
        ))}
        {!editing && children}
      </div>
      {!editing && (onReply || onEdit || onDelete) && (
        <div className="msg-tools">
          {onReply && <IconButton icon={MessageSquareReply} label="Reply" onClick={onReply} />}
          {onEdit && <IconButton icon={Pencil} label="Edit comment" onClick={onEdit} />}
          {onDelete && <IconButton icon={Trash2} label="Delete comment" onClick={onDelete} />}
        </div>
      )}
    </article>
  );
}
