/*
 * Draws the body of a message, either as blocks or as Markdown of its cleaned text, and the editor
 * that can stand in its place. Actions started in the Markdown go out through one callback that
 * adds which message and author they belong to.
 */
import { Button } from "@core";
import { memo, useCallback } from "react";
import { FoldedMarkdown } from "../../agents";
import { BlockKitView, type MessageBlock, type OpenTask } from "../blocks";
import type { MessageRowHandlers } from "../list/row-handlers";
import { MessageEditBox } from "../reactions";
import { type ChannelMessage, cleanMessageText } from "../record";
import type { MessageEdit } from "./use-message-edit";

export interface MessageContentProps extends Pick<MessageRowHandlers, "onBlockAction" | "onOpenArtifact"> {
  message: ChannelMessage;
  blocks: MessageBlock[] | null;
  knownChannelSlugs?: ReadonlySet<string>;
  onTaskOpen?: OpenTask;
  isLate?: boolean;
}

/** What a message says. It is drawn again only when that changes. */
export const MessageContent = memo(function MessageContent(props: MessageContentProps) {
  const { message, blocks, knownChannelSlugs, onTaskOpen, onOpenArtifact, onBlockAction, isLate } = props;
  const { id, authorId, authorType, content } = message;
  // The message's own fields are spread last, so a value that is also called _messageId can't
  // replace the real id.
  const runBlockAction = useCallback(
    (action: string, values: Record<string, unknown>) =>
      onBlockAction?.(action, { ...values, _authorId: authorId, _authorType: authorType, _messageId: id }),
    [onBlockAction, authorId, authorType, id],
  );
  // This return stands below the hooks because React needs them called in the same order on each
  // render. An empty array of blocks also counts and keeps the text away.
  if (blocks) return <BlockKitView blocks={blocks} onTaskOpen={onTaskOpen} />;
  const text = cleanMessageText(content);
  if (!text) return null;
  return (
    <FoldedMarkdown
      content={text}
      className={authorType === "agent" ? undefined : "written"}
      knownChannelSlugs={knownChannelSlugs}
      onTaskOpen={onTaskOpen}
      onOpenArtifact={onOpenArtifact}
      messageId={id}
      onBlockAction={onBlockAction && runBlockAction}
      spent={isLate ? 1 : 0}
    />
  );
});

export interface MessageEditorProps {
  draft: string;
  edit: MessageEdit;
}

/**
 * Keys and buttons share the same save and cancel. A draft that came back by itself doesn't take
 * the focus from where the user is typing.
 */
export const MessageEditor = ({ draft, edit }: MessageEditorProps) => (
  <div className="msg-editor">
    <MessageEditBox
      value={draft}
      takesFocus={!edit.isBack}
      onChange={edit.change}
      onSave={edit.save}
      onCancel={edit.cancel}
    />
    <div className="acts">
      <Button kind="primary" small onClick={edit.save}>
        Save
      </Button>
      <Button small onClick={edit.cancel}>
        Cancel
      </Button>
      <span className="key">Enter to save · Esc to cancel</span>
    </div>
  </div>
);
