import { authorDisplayName, formatMessageDateTime, messageDateTimeLabel } from "@core";
import { useState } from "react";
import { type Artifact, ChannelMarkdown } from "../../agents";
import { BlockKitView, ImageLightbox, parseBlockKit } from "../blocks";
import { AuthorAvatar, attachmentUrl } from "../message-row";
import { MessageAttachments } from "../message-row/message-attachments";
import { type ChannelMessage, cleanMessageText, type MessageAttachment, type Skin } from "../record";

export interface ThreadRootProps {
  root: ChannelMessage;
  skin: Skin;
  onOpenArtifact?: (artifact: Artifact) => void;
}

/** The message that a thread answers, above its replies. */
export function ThreadRoot({ root, skin, onOpenArtifact }: ThreadRootProps) {
  const { authorName, createdAt, attachments = [] } = root;
  const isAgent = root.authorType === "agent";
  const isNew = skin === "new";
  const blocks = parseBlockKit(root.metadata?.["blocks"]);
  const [image, setImage] = useState<MessageAttachment | null>(null);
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
          {blocks ? (
            <BlockKitView blocks={blocks} />
          ) : (
            <ChannelMarkdown content={cleanMessageText(root.content)} onOpenArtifact={onOpenArtifact} />
          )}
        </div>
        {attachments.length > 0 && <MessageAttachments files={attachments} skin={skin} onOpenImage={setImage} />}
      </div>
      {image && (
        <ImageLightbox url={attachmentUrl(image.id)} fileName={image.fileName} onClose={() => setImage(null)} />
      )}
    </article>
  );
}
