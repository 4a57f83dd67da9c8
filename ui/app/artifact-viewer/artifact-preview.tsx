/*
 * Loads what can be shown of an artifact and picks the element that fits the mode of the result. A
 * failure or a pending load ends the choice early. After that, files go to a picture or to PDF
 * pages, drawings to a sandboxed frame, and texts to Markdown or plain text.
 */
import { LoadedImage, useFileAddress, useLoaded } from "@core";
import { lazy, Suspense } from "react";
import { type ArtifactViewMode, ChannelMarkdown, PlainText, SandboxedPreviewFrame } from "../../agents";
import { loadPreview } from "./artifact-content";
import { ArtifactFailure } from "./artifact-failure";

/**
 * The PDF code is fetched when the first PDF is shown. The wrapper is needed because lazy expects
 * a default export.
 */
const PdfPages = lazy(async () => ({ default: (await import("./pdf-pages")).PdfPages }));

export interface ArtifactPreviewProps {
  id: string;
  title: string;
  mode: Exclude<ArtifactViewMode, "download">;
}

export function ArtifactPreview({ id, title, mode }: ArtifactPreviewProps) {
  const { value: preview, error } = useLoaded({ id, mode }, (_, signal) => loadPreview(id, mode, signal));
  if (error) return <ArtifactFailure>{error}</ArtifactFailure>;
  if (!preview) return <p role="status">Loading…</p>;
  if ("file" in preview) {
    if (preview.mode === "image") return <PictureOf file={preview.file} title={title} />;
    return (
      <Suspense fallback={<p role="status">Loading…</p>}>
        <PdfPages file={preview.file} />
      </Suspense>
    );
  }
  // Never asked for as such: loadPreview turns "image" into "svg" by the content type.
  if (preview.mode === "svg")
    return <SandboxedPreviewFrame artifact={{ id, title, type: "svg", content: preview.text }} />;
  return (
    <>
      {preview.truncated && <p className="meta">Preview truncated — download for the full artifact.</p>}
      {preview.mode === "markdown" ? (
        <ChannelMarkdown content={preview.text} hideSaveOverlay />
      ) : (
        <div className="text artifact-text">
          <PlainText text={preview.text} />
        </div>
      )}
    </>
  );
}

/**
 * A component of its own, because useFileAddress is a hook and could not follow the early returns
 * above.
 */
function PictureOf({ file, title }: { file: Blob; title: string }) {
  return <LoadedImage src={useFileAddress(file)} alt={title} data-asked-for="" />;
}
