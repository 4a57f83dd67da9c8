/*
 * Draws the message that a thread hangs on, with its author, time, content and attachments. The
 * skin decides how name and time are written. Of the handlers only those for artifacts and block
 * actions are used, so the root offers none of the other actions a reply has.
 */
import { authorDisplayName, formatMessageDateTime, messageDateTimeLabel, useMessageLabels } from "@core";
import { useMemo, useState } from "react";
import { parseBlockKit } from "../blocks";
import type { MessageRowContext } from "../list";
import { AuthorAvatar } from "../message-row";
import { MessageAttachments, PictureLightbox } from "../message-row/message-attachments";
import { MessageContent } from "../message-row/message-content";
import type { ChannelMessage, MessageAttachment, Skin } from "../record";

export interface ThreadRootProps {
  root: ChannelMessage;
  skin: Skin;
  handlers: MessageRowContext["handlers"];
}

/** The message that a thread answers, above its replies. */
export function ThreadRoot({ root, skin, handlers }: ThreadRootProps) {
  // Attachments may be absent; the empty default lets the length be read below.
  const { authorName, createdAt, metadata, attachments = [] } = root;
  const isAgent = root.authorType === "agent";
  const isNew = skin === "new";
  // Parsed again only when the message brings another `metadata` object, not on each render.
  const blocks = useMemo(() => parseBlockKit(metadata?.["blocks"]), [metadata]);
  // The picture opened from the attachments; null means that the lightbox is closed.
  const [image, setImage] = useState<MessageAttachment | null>(null);
  useMessageLabels();
  return (
    <article className="msg thread-root" aria-label={`Message from ${authorName}`}>
      <AuthorAvatar message={root} skin={skin} />
      <div className="msg-body">
        <div className="msg-head">
          <span className={isAgent ? "author bot" : "author"}>
            {isNew ? authorDisplayName(authorName, isAgent) : authorName}
          </span>
          <time className="meta" dateTime={createdAt}>
            {isNew ? messageDateTimeLabel(createdAt) : formatMessageDateTime(createdAt)}
          </time>
        </div>
        <div className="thread-root-text">
          <MessageContent
            message={root}
            blocks={blocks}
            onOpenArtifact={handlers.onOpenArtifact}
            onBlockAction={handlers.onBlockAction}
          />
        </div>
        {attachments.length > 0 && <MessageAttachments files={attachments} skin={skin} onOpenImage={setImage} />}
      </div>
      {image && <PictureLightbox file={image} onClose={() => setImage(null)} />}
    </article>
  );
}
