import { stripControlChars } from "@core";
import { type Artifact, cutArtifactContent, isCountedId, parseArtifacts } from "../artifacts/parse-artifacts";
import { parseRichBlocks, type RichBlock } from "../rich-blocks";

export type MessageSegment =
  { kind: "text"; text: string } | { kind: "block"; block: RichBlock } | { kind: "artifact"; artifact: Artifact };

/** A mark that no text can hold, since control characters are taken out before. */
const blockMark = (id: string) => `\x01${id}\x01`;
const artifactMark = (_id: string, place: number) => `\x02${place}\x02`;
const MARK = /(\x01[^\x01]+\x01|\x02\d+\x02)/;

/** Takes a message text apart into Markdown, interactive blocks and artifacts, in their order. */
export function readMessage(text: string): MessageSegment[] {
  const found = parseRichBlocks(stripControlChars(text), blockMark);
  const blocks = new Map(found.blocks.map((block) => [blockMark(block.id), block]));
  const { content, artifacts: parsed } = parseArtifacts(found.content, artifactMark);
  // A block inside an artifact is part of what the agent wrote there.
  const artifacts = parsed.map((artifact) => ({
    ...artifact,
    content: cutArtifactContent(
      artifact.content.replace(/\x01[^\x01]+\x01/g, (mark) => blocks.get(mark)?.source ?? mark),
    ),
  }));

  return content.split(MARK).flatMap((part): MessageSegment[] => {
    const block = blocks.get(part);
    if (block) return [{ kind: "block", block }];
    const artifact = part.startsWith("\x02") && artifacts[Number(part.slice(1, -1))];
    if (artifact) return [{ kind: "artifact", artifact }];
    return part.trim() ? [{ kind: "text", text: part }] : [];
  });
}

/** Ids that the page gave itself change with each reading. */
const ownId = (id: string) => (isCountedId(id) ? "" : id);

function isSame(one: MessageSegment, other: MessageSegment): boolean {
  if (one.kind === "text") return other.kind === "text" && one.text === other.text;
  if (one.kind === "block") {
    return other.kind === "block" && one.block.id === other.block.id && one.block.source === other.block.source;
  }
  if (other.kind !== "artifact") return false;
  const [{ id, title, type, language, content }, next] = [one.artifact, other.artifact];
  return (
    ownId(id) === ownId(next.id) &&
    title === next.title &&
    type === next.type &&
    language === next.language &&
    content === next.content
  );
}

/** Keeps the earlier record of each piece that is still the same, so that it is not drawn again while text comes in. */
export const keepUnchanged = (before: readonly MessageSegment[], now: readonly MessageSegment[]): MessageSegment[] =>
  now.map((segment, index) => {
    const earlier = before[index];
    return earlier && isSame(earlier, segment) ? earlier : segment;
  });
