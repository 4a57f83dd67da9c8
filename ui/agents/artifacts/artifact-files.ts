/** The ending of a stored artifact's file, by its kind. */
export const ARTIFACT_EXTENSIONS: ReadonlyMap<string, string> = new Map([
  ["markdown", "md"],
  ["html", "html"],
  ["csv", "csv"],
  ["json", "json"],
  ["text", "txt"],
  ["image", "png"],
  ["pdf", "pdf"],
  ["binary", "bin"],
]);

export type ArtifactViewMode = "markdown" | "text" | "image" | "pdf" | "download";

/**
 * Kinds that are left out, such as html and binary, fall to "download" in artifactViewMode.
 */
const VIEW_MODES: ReadonlyMap<string, ArtifactViewMode> = new Map([
  ["markdown", "markdown"],
  ["csv", "text"],
  ["json", "text"],
  ["text", "text"],
  ["image", "image"],
  ["pdf", "pdf"],
]);

export const artifactViewMode = (kind: string): ArtifactViewMode => VIEW_MODES.get(kind) ?? "download";

/**
 * Cleans first and cuts to 80 characters after, then adds the ending, which may therefore go
 * beyond the 80. The title "a/b:c" of kind text becomes "a_b_c.txt".
 */
export function artifactFileName(title: string, kind: string): string {
  const name = (title || "artifact")
    .replace(/[\0-\x1f\x7f]/g, "")
    .replace(/[\\/:*?"<>|]/g, "_")
    .trim()
    .slice(0, 80);
  const ending = `.${ARTIFACT_EXTENSIONS.get(kind) ?? "bin"}`;
  // A title of nothing but blanks or control characters is empty only by now, so the fallback is
  // needed a second time.
  const base = name || "artifact";
  return base.toLowerCase().endsWith(ending) ? base : base + ending;
}

/**
 * Steps are of 1024: 1536 gives "1.5 KB". MB is the largest unit, and a negative or endless number
 * gives an empty text.
 */
export function formatArtifactSize(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes < 0) return "";
  if (bytes < 1024) return `${bytes} B`;
  const kilobytes = bytes / 1024;
  return kilobytes < 1024 ? `${kilobytes.toFixed(1)} KB` : `${(kilobytes / 1024).toFixed(1)} MB`;
}
