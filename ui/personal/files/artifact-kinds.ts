/**
 * Defines the kinds a file can have, with a label for each, a guard for unchecked values and the
 * choices of the type filter. The type is derived from the tuple, so a new kind does not compile
 * until it has a label, whereas the filter list must be extended by hand.
 */
export const ARTIFACT_KINDS = ["markdown", "html", "csv", "json", "text", "image", "pdf", "binary"] as const;
export type ArtifactKind = (typeof ARTIFACT_KINDS)[number];

export const ARTIFACT_KIND_LABELS: Record<ArtifactKind, string> = {
  markdown: "Document",
  html: "Canvas",
  csv: "List",
  json: "Data",
  text: "Text",
  image: "Image",
  pdf: "PDF",
  binary: "File",
};

/**
 * Compares with the listed kinds instead of looking up a key, so an inherited property name such
 * as "toString" does not pass.
 */
export const isArtifactKind = (kind: unknown): kind is ArtifactKind => ARTIFACT_KINDS.some((known) => known === kind);

export const artifactKindLabel = (kind: string | null | undefined): string =>
  isArtifactKind(kind) ? ARTIFACT_KIND_LABELS[kind] : "File";

export const FILE_TYPE_FILTERS: readonly { value: ArtifactKind | ""; label: string }[] = [
  { value: "", label: "All" },
  { value: "markdown", label: "Documents" },
  { value: "html", label: "Canvases" },
  { value: "csv", label: "Lists" },
  { value: "json", label: "Data" },
  { value: "text", label: "Text" },
  { value: "image", label: "Images" },
  { value: "pdf", label: "PDFs" },
  { value: "binary", label: "Other" },
];
