/*
 * Renders one pinned message: as blocks where its metadata holds some, otherwise as folded
 * markdown of its text. Text by an author whose type is not "agent" gets the class "written".
 */
import { useMemo } from "react";
import { FoldedMarkdown } from "../../agents";
import { BlockKitView, parseBlockKit } from "../blocks";
import { messageWords, parseMessageMetadata } from "../record";
import type { ChannelPin } from "./pin";
import "./pins.css";

export interface PinnedMessageBodyProps {
  pin: Pick<ChannelPin, "content" | "metadata" | "author_type">;
  /** What those above it in their list cost. */
  spent?: number;
}

/** What a pinned message says. */
export function PinnedMessageBody({ pin, spent }: PinnedMessageBodyProps) {
  const { content, metadata, author_type } = pin;
  // Parsed again only when the metadata changes, not when the list renders with another `spent`.
  const blocks = useMemo(() => parseBlockKit(parseMessageMetadata(metadata)?.["blocks"]), [metadata]);
  if (blocks) return <BlockKitView blocks={blocks} />;
  return (
    <FoldedMarkdown
      content={messageWords(content)}
      spent={spent}
      className={author_type === "agent" ? undefined : "written"}
    />
  );
}
