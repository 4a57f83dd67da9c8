import { useMemo } from "react";
import { ChannelMarkdown } from "../../agents";
import { BlockKitView, parseBlockKit } from "../blocks";
import { cleanMessageText, parseMessageMetadata } from "../record";
import type { ChannelPin } from "./pin";
import "./pins.css";

/** What a pinned message says. */
export function PinnedMessageBody({ pin }: { pin: Pick<ChannelPin, "content" | "metadata" | "author_type"> }) {
  const { content, metadata, author_type } = pin;
  const blocks = useMemo(() => parseBlockKit(parseMessageMetadata(metadata)?.["blocks"]), [metadata]);
  if (blocks) return <BlockKitView blocks={blocks} />;
  return (
    <ChannelMarkdown content={cleanMessageText(content)} className={author_type === "agent" ? undefined : "written"} />
  );
}
