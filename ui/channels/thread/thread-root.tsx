import { AgentRing, Avatar, authorDisplayName, formatMessageDateTime, Icon, messageDateTimeLabel } from "@core";
import { Bot } from "lucide-react";
import { type Artifact, ChannelMarkdown } from "../../agents";
import { BlockKitView, parseBlockKit } from "../blocks";
import { type ChannelMessage, cleanMessageText, type Skin } from "../record";

export interface ThreadRootProps {
  root: ChannelMessage;
  skin: Skin;
  onOpenArtifact?: (artifact: Artifact) => void;
}

function RootAvatar({ root, skin }: Pick<ThreadRootProps, "root" | "skin">) {
  const isAgent = root.authorType === "agent";
  if (skin === "classic") {
    return (
      <span className={isAgent ? "avatar agent" : "avatar"} aria-hidden="true">
        {isAgent ? <Icon icon={Bot} /> : root.authorName.charAt(0).toUpperCase() || "?"}
      </span>
    );
  }
  const face = { id: root.authorId, name: root.authorName };
  return isAgent ? <AgentRing {...face} /> : <Avatar {...face} />;
}

/** The message that a thread answers, above its replies. */
export function ThreadRoot({ root, skin, onOpenArtifact }: ThreadRootProps) {
  const isAgent = root.authorType === "agent";
  const isNew = skin === "new";
  const blocks = parseBlockKit(root.metadata?.["blocks"]);
  return (
    <article className="msg thread-root" aria-label={`Message from ${root.authorName}`}>
      <RootAvatar root={root} skin={skin} />
      <div className="msg-body">
        <div className="msg-head">
          <span className={isAgent ? "author bot" : "author"}>
            {isNew ? authorDisplayName(root.authorName, isAgent) : root.authorName}
          </span>
          <time className="meta" dateTime={root.createdAt}>
            {isNew ? messageDateTimeLabel(root.createdAt) : formatMessageDateTime(root.createdAt)}
          </time>
        </div>
        <div className="thread-root-text">
          {blocks ? (
            <BlockKitView blocks={blocks} />
          ) : (
            <ChannelMarkdown content={cleanMessageText(root.content)} onOpenArtifact={onOpenArtifact} />
          )}
        </div>
      </div>
    </article>
  );
}
