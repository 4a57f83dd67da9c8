/*
 * Draws the text of a reply either as plain Markdown or, when it holds objects, with the richer
 * channel renderer. A press in a rich block is put into words and appended to the thread.
 */
import { localStore } from "@core";
import { memo, useCallback, useContext } from "react";
import { useChatThread } from "../chat-thread";
import { ChannelMarkdown, withoutOpenElement } from "../text";
import { blockActionText } from "./block-action-text";
import { ChatOpenArtifactContext, ChatOpenTaskContext } from "./chat-contexts";
import { ChatMarkdownText } from "./chat-markdown-text";
import { holdsObjects } from "./text-kind";

/**
 * Read anew on each render; a missing setting leaves rich blocks on.
 */
const areRichBlocksOff = () => localStore.get("qor.chat.richBlocks") === "off";

export interface AssistantTextProps {
  text: string;
  messageId: string;
  /** More of it is on its way. */
  streaming: boolean;
}

export const AssistantText = memo(function AssistantText({ text, messageId, streaming }: AssistantTextProps) {
  const thread = useChatThread();
  const openTask = useContext(ChatOpenTaskContext);
  const openArtifact = useContext(ChatOpenArtifactContext);
  const onBlockAction = useCallback(
    (action: string, values: Record<string, unknown>) => {
      // An action without words, such as "save", appends nothing and returns false.
      const said = blockActionText(action, values);
      if (said) thread.append(said);
      return said !== "";
    },
    [thread],
  );

  const shown = streaming ? withoutOpenElement(text) : text;
  // The full text decides on the renderer, even while streaming, when just the shortened one is
  // drawn.
  if (areRichBlocksOff() || !holdsObjects(text, openTask !== null)) return <ChatMarkdownText text={shown} />;
  return (
    <ChannelMarkdown
      content={shown}
      onTaskOpen={openTask ?? undefined}
      onOpenArtifact={openArtifact}
      messageId={messageId}
      onBlockAction={onBlockAction}
      hideSaveOverlay
    />
  );
});
