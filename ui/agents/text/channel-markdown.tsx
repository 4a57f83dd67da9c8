import { cutText, mergeClassNames } from "@core";
import { memo, useMemo, useState } from "react";
import { type Artifact, ArtifactCard } from "../artifacts";
import { type BlockAction, RichBlockView } from "../rich-blocks";
import { LongText, mostAtFirst } from "./long-text";
import { costOf, type MarkdownPiece, markdownPieces } from "./markdown-pieces";
import { MarkdownPieces } from "./markdown-pieces-view";
import { MarkdownText } from "./markdown-text";
import { type MessageContext, MessageTextContext } from "./message-context";
import { keepUnchanged, type MessageSegment, readMessage } from "./read-message";

export interface ChannelMarkdownProps extends Omit<MessageContext, "artifacts"> {
  content: string;
  className?: string;
  onBlockAction?: BlockAction;
  /** Only so many characters of the text are drawn, beside all cards. */
  most?: number;
  /** What the texts above it in its list cost, as `useSpentBefore` tells. */
  spent?: number;
  /** Without the "Save for later" of cards. */
  hideSaveOverlay?: boolean;
}

interface ReadText {
  segments: readonly MessageSegment[];
  /** By their own id. */
  artifacts: ReadonlyMap<string, Artifact>;
}

/** Reads a text that may still grow: what was there before stays the same record. */
function useReadText(content: string): ReadText {
  const [latest] = useState<{ text: ReadText }>({ text: { segments: [], artifacts: new Map() } });
  return useMemo(() => {
    const before = latest.text;
    const segments = keepUnchanged(before.segments, readMessage(content));
    const found = segments.flatMap((segment) => (segment.kind === "artifact" ? [segment.artifact] : []));
    const isSame =
      found.length === before.artifacts.size && found.every(({ id }, at) => before.artifacts.get(id) === found[at]);
    const artifacts = isSame ? before.artifacts : new Map(found.map((artifact) => [artifact.id, artifact]));
    latest.text = { segments, artifacts };
    return latest.text;
  }, [latest, content]);
}

/** The pieces of each segment that is text, as far as the first `most` characters go. */
function piecesOf(segments: readonly MessageSegment[], most: number): MarkdownPiece[][] {
  let left = most;
  return segments.map((segment) => {
    if (segment.kind !== "text") return [];
    const text = cutText(segment.text, left);
    left -= text.length;
    return markdownPieces(text);
  });
}

/** The text of a message: Markdown, with what agents and people may put into it. */
export const ChannelMarkdown = memo(function ChannelMarkdown(props: ChannelMarkdownProps) {
  const {
    content,
    className,
    most = Number.POSITIVE_INFINITY,
    spent = 0,
    onBlockAction,
    hideSaveOverlay,
    knownChannelSlugs,
    onOpenArtifact,
    onTaskOpen,
  } = props;
  const { segments, artifacts } = useReadText(content);
  const context = useMemo(
    () => ({ artifacts, knownChannelSlugs, onOpenArtifact, onTaskOpen }),
    [artifacts, knownChannelSlugs, onOpenArtifact, onTaskOpen],
  );

  const texts = piecesOf(segments, most);
  let cost = spent;
  const draw = (segment: MessageSegment, place: number) => {
    if (segment.kind === "text") {
      const pieces = texts[place] ?? [];
      const before = cost;
      cost += costOf(pieces);
      return (
        <MarkdownPieces key={place} pieces={pieces} spent={before}>
          {({ cost: _, ...piece }, index) => <MarkdownText key={index} {...piece} />}
        </MarkdownPieces>
      );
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

/** The text of a message among others: of a long one the beginning, until somebody asks for more. */
export const FoldedMarkdown = (props: Omit<ChannelMarkdownProps, "most">) => (
  <LongText text={props.content}>{(most) => <ChannelMarkdown {...props} most={most} />}</LongText>
);

function spentBefore<Said extends { content: string }>(list: readonly Said[]): ReadonlyMap<Said, number> {
  let spent = 0;
  return new Map(
    list.map((said) => {
      const before = spent;
      spent += costOf(piecesOf(readMessage(said.content), mostAtFirst(said.content)).flat());
      return [said, before];
    }),
  );
}

/**
 * The `spent` of each text in a list that shows all of them. Together they may cost at once what a single text may; those
 * beyond stand there as they were written until they come near.
 */
export const useSpentBefore = <Said extends { content: string }>(list: readonly Said[] | undefined) =>
  useMemo(() => spentBefore(list ?? []), [list]);
