/*
 * Shows one artifact in a modal sheet, with its title and facts at the top and a button to save
 * it. The kind alone decides whether the body loads a preview or says that the artifact can just
 * be downloaded. Saving runs apart from the preview, but its failure takes the preview's place.
 */
import { failureText, Icon, IconButton, OverlayLayer, sanitizeText } from "@core";
import { Download, FileText, X } from "lucide-react";
import { useState } from "react";
import { type ArtifactRecord, artifactViewMode, formatArtifactSize } from "../../agents";
import { downloadArtifact } from "./artifact-content";
import { ArtifactFailure } from "./artifact-failure";
import { ArtifactPreview } from "./artifact-preview";
import "./artifact-viewer.css";

const MOST_OF_TITLE = 120;

export interface ArtifactViewerDialogProps {
  artifact: ArtifactRecord;
  onClose: () => void;
}

/** A file that a run has left on the engine: to read, where that is safe, and to save. */
export function ArtifactViewerDialog({ artifact, onClose }: ArtifactViewerDialogProps) {
  const { id, kind, size_bytes, superseded_by } = artifact;
  const [saving, setSaving] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // Cut for display only. Saving passes on the artifact itself, so the file name is made from the
  // full title.
  const title = sanitizeText(artifact.title, MOST_OF_TITLE);
  const mode = artifactViewMode(kind);
  // Absent facts are falsy and are filtered out before joining: a text of 2048 bytes that nothing
  // supersedes reads "TEXT · 2.0 KB".
  const facts = [kind.toUpperCase(), size_bytes && formatArtifactSize(size_bytes), superseded_by && "superseded"];

  const save = async () => {
    setSaving(true);
    setError(null);
    // The failure is caught here, so the line after it runs in either case and the button does not
    // stay busy. Clearing the old error beforehand brings the body back while a new attempt runs.
    await downloadArtifact(artifact).catch((failure) => setError(failureText(failure)));
    setSaving(false);
  };
  const preview = () => {
    if (error) return <ArtifactFailure>{error}</ArtifactFailure>;
    // The check also narrows the type, since ArtifactPreview does not take "download".
    if (mode !== "download") return <ArtifactPreview id={id} title={title} mode={mode} />;
    return <p>{`This ${kind} artifact is download-only — it never renders inline.`}</p>;
  };
  return (
    <OverlayLayer
      kind="modal"
      label={`Artifact: ${title}`}
      className="artifact-sheet"
      scrimClassName="artifact-scrim"
      onClose={onClose}
    >
      <header className="artifact-head">
        <Icon icon={FileText} className="mark" />
        <div className="grow">
          <h2 className="cut">{title}</h2>
          <p className="meta cut">{facts.filter(Boolean).join(" · ")}</p>
        </div>
        <IconButton icon={Download} label="Download" busy={saving} onClick={() => void save()} />
        <IconButton icon={X} label="Close" onClick={onClose} />
      </header>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: to scroll by keyboard */}
      <div className="artifact-body scroll" tabIndex={0} data-autofocus>
        {preview()}
      </div>
    </OverlayLayer>
  );
}
