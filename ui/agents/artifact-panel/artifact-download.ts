/*
 * Names an artifact's download file and the language its source is shown in, both from its kind.
 */
import type { Artifact, ArtifactKind } from "../artifacts";

const ENDINGS: Partial<Record<ArtifactKind, string>> = {
  html: "html",
  svg: "svg",
  mermaid: "mmd",
  markdown: "md",
  react: "tsx",
};
const LANGUAGES: Partial<Record<ArtifactKind, string>> = {
  html: "html",
  svg: "xml",
  react: "tsx",
  markdown: "markdown",
};

/**
 * "Frost Map" as code in "py" becomes "frost-map.py"; a kind without an ending of its own gets
 * "txt".
 */
export const artifactDownloadName = ({ title, type, language }: Artifact): string =>
  `${title.toLowerCase().replace(/\s+/g, "-")}.${ENDINGS[type] ?? (type === "code" && language ? language : "txt")}`;

/** What its source is written in. */
export const artifactLanguage = ({ type, language }: Artifact): string => language || LANGUAGES[type] || "text";
