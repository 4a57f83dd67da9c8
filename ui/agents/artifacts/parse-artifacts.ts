import { cutText, shownText } from "@core";
import { cutElements } from "../cut-elements";

export type ArtifactKind = "react" | "html" | "svg" | "mermaid" | "markdown" | "code";

/** A larger piece of content that an agent wrote into its message. */
export interface Artifact {
  id: string;
  title: string;
  type: ArtifactKind;
  language?: string;
  content: string;
}

const MAX_TEXT = 2_000_000;
const MAX_ARTIFACTS = 20;
const MAX_CONTENT = 256_000;
const MAX_TITLE = 200;
const OPENING = "<antArtifact";
const CLOSING = "</antArtifact>";

const ATTRIBUTE = /(?<!\w)(\w[\w-]{0,60})="([^"]*)"/g;
const KINDS: readonly ArtifactKind[] = ["react", "html", "svg", "mermaid", "markdown"];

let lastId = 0;

/** Ids of artifacts that bring none are counted for as long as the page lives. */
export const nextArtifactId = (kind: "artifact" | "auto"): string => {
  lastId += 1;
  return `${kind}-${lastId}`;
};

export const isCountedId = (id: string): boolean => /^artifact-\d+$/.test(id);

export const artifactKindOf = (type: string | undefined): ArtifactKind =>
  KINDS.find((kind) => type?.includes(kind)) ?? "code";

export const cutArtifactContent = (content: string): string => cutText(content, MAX_CONTENT);

/** The length of an opening tag: to the first ">" outside double quotes, or to the very first. */
function tagLength(text: string): number {
  const first = text.indexOf(">") + 1;
  let end = first;
  let from = 0;
  for (;;) {
    const quote = text.indexOf('"', from);
    if (quote === -1 || quote >= end) return end;
    from = text.indexOf('"', quote + 1) + 1;
    if (from === 0) return first;
    if (from > end) end = text.indexOf(">", from) + 1;
    if (end === 0) return first;
  }
}

const ownLine = (id: string) => `\n[artifact:${id}]\n`;

/** Takes the artifacts out of a message text and leaves a placeholder for each. */
export function parseArtifacts(
  text: string,
  placeholder: (id: string, place: number) => string = ownLine,
): { content: string; artifacts: Artifact[] } {
  const artifacts: Artifact[] = [];
  if (typeof text !== "string" || text.length > MAX_TEXT) return { content: text, artifacts };

  const content = cutElements(text, OPENING, (start) => {
    const tagStart = start + OPENING.length;
    if (!/\s/.test(text.charAt(tagStart))) return null;
    const closing = text.indexOf(CLOSING, tagStart);
    if (closing === -1 || artifacts.length === MAX_ARTIFACTS) return "stop";
    // Without an end before the closing tag, nothing that opens up to there is an element.
    if (text.indexOf(">", tagStart) > closing) return { end: closing };

    const inside = text.slice(tagStart, closing);
    const bodyStart = tagLength(inside);
    const attributes = new Map(
      Array.from(inside.slice(0, bodyStart).matchAll(ATTRIBUTE), ([, name, value]) => [name, value]),
    );
    const id = attributes.get("identifier") || nextArtifactId("artifact");
    artifacts.push({
      id,
      title: cutText(shownText(attributes.get("title")) || "Artifact", MAX_TITLE),
      type: artifactKindOf(attributes.get("type")),
      language: attributes.get("language") || undefined,
      content: cutArtifactContent(inside.slice(bodyStart).trim()),
    });
    return { end: closing + CLOSING.length, replacement: placeholder(id, artifacts.length - 1) };
  });
  return { content, artifacts };
}
