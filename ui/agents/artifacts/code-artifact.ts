/*
 * Decides whether a code block is worth opening as an artifact, and builds that artifact if so.
 * The language and a few marks in the code choose its type, and length counts only when they
 * settle nothing.
 */
import { type Artifact, cutArtifactContent, nextArtifactId } from "./parse-artifacts";

const LONG_CODE = 20;

export const countLines = (code: string): number => code.split("\n").length;

type CodeArtifact = Omit<Artifact, "id" | "content">;

function describe(code: string, language: string | undefined): CodeArtifact | null {
  // An html fragment without these marks goes on to the line count and is offered as plain code
  // when long enough.
  if (language === "html" && /<!DOCTYPE|<html|<body/.test(code))
    return { title: "HTML Document", type: "html", language };
  if (language === "svg" || (language === "xml" && code.includes("<svg"))) {
    return { title: "SVG Image", type: "svg", language: "svg" };
  }
  if (language === "mermaid") return { title: "Diagram", type: "mermaid", language };
  if (countLines(code) < LONG_CODE) return null;
  return { title: language ? `${language} code` : "Code", type: "code", language };
}

/** The artifact that a code block can be opened as: a page, a picture, a diagram, or long code. */
export function detectCodeArtifact(code: string, language?: string): Artifact | null {
  // Null passes straight through, so no id is drawn for code that isn't offered.
  const artifact = describe(code, language);
  return artifact && { ...artifact, id: nextArtifactId("auto"), content: cutArtifactContent(code) };
}
