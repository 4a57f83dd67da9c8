import { fetchWithTimeout, latePart, OverlayPortal, Toast } from "@core";
import { useEffect, useState } from "react";
import { ARTIFACT_RECORD_OPEN_EVENT, type ArtifactRecord, parseArtifactRecord } from "../../agents";

const ArtifactViewerDialog = latePart(() =>
  import("./artifact-viewer-dialog").then((module) => module.ArtifactViewerDialog),
);

const NOTICE_MS = 4000;

/** The record, or why there is none. */
async function fetchRecord(id: string): Promise<ArtifactRecord | string> {
  try {
    const answer = await fetchWithTimeout(`/api/artifacts/${encodeURIComponent(id)}`);
    if (!answer.ok) return `Artifact unavailable (${answer.status})`;
    const { artifact } = await answer.json();
    return parseArtifactRecord(artifact) ?? "Artifact unavailable";
  } catch {
    return "Artifact unavailable — check your connection";
  }
}

/** Stands once in the window and shows the artifact that any screen asks for. */
export function ArtifactViewerHost() {
  const [artifact, setArtifact] = useState<ArtifactRecord | null>(null);
  const [notice, setNotice] = useState<string | null>(null);

  useEffect(() => {
    let latest = 0;
    const onOpen = async (event: Event) => {
      const id: unknown = event instanceof CustomEvent ? event.detail?.id : null;
      if (typeof id !== "string" || !id) return;
      // A slower answer to an earlier press must not take the place of this one.
      const own = ++latest;
      const found = await fetchRecord(id);
      if (own !== latest) return;
      if (typeof found === "string") setNotice(found);
      else setArtifact(found);
    };
    window.addEventListener(ARTIFACT_RECORD_OPEN_EVENT, onOpen);
    return () => {
      latest = -1;
      window.removeEventListener(ARTIFACT_RECORD_OPEN_EVENT, onOpen);
    };
  }, []);

  useEffect(() => {
    if (!notice) return;
    const timer = setTimeout(() => setNotice(null), NOTICE_MS);
    return () => clearTimeout(timer);
  }, [notice]);

  return (
    <>
      {artifact && <ArtifactViewerDialog key={artifact.id} artifact={artifact} onClose={() => setArtifact(null)} />}
      {notice && (
        <OverlayPortal>
          <Toast className="artifact-notice">{notice}</Toast>
        </OverlayPortal>
      )}
    </>
  );
}
