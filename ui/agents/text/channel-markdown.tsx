import { mergeClassNames } from "@core";
import { memo, useMemo, useState } from "react";
import { ArtifactCard } from "../artifacts";
import { type BlockAction, RichBlockView } from "../rich-blocks";
import { markdownChunks } from "./markdown-chunks";
import { MarkdownText } from "./markdown-text";
import { type MessageContext, MessageTextContext } from "./message-context";
import "./message-text.css";
import { keepUnchanged, type MessageSegment, readMessage } from "./read-message";

export interface ChannelMarkdownProps extends Omit<MessageContext, "artifacts"> {
  content: string;
  className?: string;
  onBlockAction?: BlockAction;
  /** Without the "Save for later" of cards. */
  hideSaveOverlay?: boolean;
}

function useSegments(content: string): readonly MessageSegment[] {
  const [latest] = useState<{ segments: readonly MessageSegment[] }>({ segments: [] });
  return useMemo(() => {
    latest.segments = keepUnchanged(latest.segments, readMessage(content));
    return latest.segments;
  }, [latest, content]);
}

/** The text of a message: Markdown, with what agents and people may put into it. */
export const ChannelMarkdown = memo(function ChannelMarkdown(props: ChannelMarkdownProps) {
  const { content, className, onBlockAction, hideSaveOverlay, knownChannelSlugs, onOpenArtifact, onTaskOpen } = props;
  const segments = useSegments(content);
  const context = useMemo(() => {
    const artifacts = segments.flatMap((segment) => (segment.kind === "artifact" ? [segment.artifact] : []));
    return {
      artifacts: new Map(artifacts.map((artifact) => [artifact.id, artifact])),
      knownChannelSlugs,
      onOpenArtifact,
      onTaskOpen,
    };
  }, [segments, knownChannelSlugs, onOpenArtifact, onTaskOpen]);

  const draw = (segment: MessageSegment, place: number) => {
    if (segment.kind === "text") {
      return markdownChunks(segment.text).map((text, index) => <MarkdownText key={`${place}.${index}`} text={text} />);
    }
    if (segment.kind === "block") {
      const { block } = segment;
      return <RichBlockView key={place} block={block} onAction={onBlockAction} hideSaveOverlay={hideSaveOverlay} />;
    }
    const { artifact } = segment;
    return <ArtifactCard key={place} artifact={artifact} onOpen={() => onOpenArtifact?.(artifact)} />;
  };
  return (
    <MessageTextContext value={context}>
      <div className={mergeClassNames("text", className)}>{segments.map(draw)}</div>
    </MessageTextContext>
  );
});
