import { cutText, mergeClassNames } from "@core";
import { Activity, memo, useMemo, useState } from "react";
import { type Artifact, ArtifactCard } from "../artifacts";
import { type BlockAction, RichBlockView, type RichBlockViewProps } from "../rich-blocks";
import { blockCost } from "./cost/block-cost";
import { endOfOpenCode } from "./end-of-open-code";
import { LongText, mostAtFirst } from "./long-text";
import { costOf, type MarkdownPiece, markdownPieces } from "./markdown-pieces";
import { MarkdownPieces, WhenNear } from "./markdown-pieces-view";
import { MarkdownText } from "./markdown-text";
import { type MessageContext, MessageTextContext } from "./message-context";
import { keepUnchanged, type MessageSegment, readMessage } from "./read-message";

export interface ChannelMarkdownProps extends Omit<MessageContext, "artifacts"> {
  content: string;
  className?: string;
  /** Where blocks can be used. */
  messageId?: string;
  onBlockAction?: BlockAction;
  /** Only so many characters of the text are drawn, with the blocks that begin there and all artifacts. */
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

interface MessagePart {
  segment: MessageSegment;
  /** Of a text. */
  pieces: MarkdownPiece[];
  /** As a share of what a text may cost at once. */
  cost: number;
  /** It stands behind what is drawn. */
  isCut: boolean;
  /** The drawn part ends in the middle of code. */
  isCodeCut: boolean;
}

/** So many characters of code are drawn beyond a text's drawn part. */
const MOST_MORE_CODE = 20_000;

/** The parts of a message, of which the first `most` characters are drawn. */
function messageParts(segments: readonly MessageSegment[], most: number): MessagePart[] {
  let left = most;
  return segments.map((segment) => {
    const part = { segment, pieces: [], cost: 0, isCut: left <= 0, isCodeCut: false };
    if (part.isCut || segment.kind === "artifact") return part;
    if (segment.kind === "block") {
      left -= segment.block.source?.length ?? 0;
      return { ...part, cost: blockCost(segment.block) };
    }
    // Who copies or saves code wants all of it.
    const end = segment.text.length > left ? endOfOpenCode(segment.text, left) : left;
    const isCodeCut = end - left > MOST_MORE_CODE;
    const text = cutText(segment.text, isCodeCut ? left : end);
    left -= text.length;
    const pieces = markdownPieces(text);
    return { ...part, pieces, isCodeCut, cost: costOf(pieces) };
  });
}

interface BlockPlaceProps extends RichBlockViewProps {
  isCut: boolean;
  isSoon: boolean;
}

/** A block that was drawn keeps what its user has filled in, also while its text is folded again. */
function BlockPlace({ isCut, isSoon, ...props }: BlockPlaceProps) {
  const [isDrawn, setDrawn] = useState(!isCut);
  if (!isCut && !isDrawn) setDrawn(true);
  if (!isDrawn) return null;
  return (
    <Activity mode={isCut ? "hidden" : "visible"}>
      <WhenNear text={props.block.source ?? ""} isSoon={isSoon}>
        {() => <RichBlockView {...props} />}
      </WhenNear>
    </Activity>
  );
}

/** The text of a message: Markdown, with what agents and people may put into it. */
export const ChannelMarkdown = memo(function ChannelMarkdown(props: ChannelMarkdownProps) {
  const {
    content,
    className,
    most = Number.POSITIVE_INFINITY,
    spent = 0,
    messageId,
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

  // What stands drawn is not taken back when more comes around it.
  const [spentAtFirst] = useState(spent);
  let cost = spentAtFirst;
  const draw = ({ segment, pieces, cost: own, isCut, isCodeCut }: MessagePart, place: number) => {
    const before = cost;
    cost += own;
    if (segment.kind === "text") {
      return (
        <MarkdownPieces key={place} pieces={pieces} spent={before}>
          {({ cost: _, ...piece }, index) => (
            <MarkdownText key={index} {...piece} isCodeCut={isCodeCut && index === pieces.length - 1} />
          )}
        </MarkdownPieces>
      );
    }
    if (segment.kind === "block") {
      const view = { block: segment.block, messageId, onAction: onBlockAction, hideSaveOverlay };
      return <BlockPlace key={place} {...view} isCut={isCut} isSoon={cost <= 1} />;
    }
    const { artifact } = segment;
    return <ArtifactCard key={place} artifact={artifact} onOpen={() => onOpenArtifact?.(artifact)} />;
  };
  return (
    <MessageTextContext value={context}>
      <div className={mergeClassNames("text", className)}>{messageParts(segments, most).map(draw)}</div>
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
      // What comes later has to wait, however much more there is.
      if (spent <= 1) spent += costOf(messageParts(readMessage(said.content), mostAtFirst(said.content)));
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
