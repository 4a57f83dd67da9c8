import {
  fetchWithTimeout,
  latePart,
  OverlayPortal,
  onPlaceLeft,
  safePath,
  Toast,
  useNewest,
  usePlaceTaker,
} from "@core";
import { useEffect, useState } from "react";
import { type ArtifactRecord, parseArtifactRecord } from "../../agents";

const ArtifactViewerDialog = latePart(() =>
  import("./artifact-viewer-dialog").then((module) => module.ArtifactViewerDialog),
);

const NOTICE_MS = 4000;

/** The record, or why there is none. */
async function fetchRecord(id: string): Promise<ArtifactRecord | string> {
  try {
    const answer = await fetchWithTimeout(safePath`/api/artifacts/${id}`);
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

  const begin = useNewest();
  usePlaceTaker("deliverable", async ({ id }) => {
    // A slower answer to an earlier press must not take the place of this one.
    const isNewest = begin();
    const found = await fetchRecord(id);
    if (!isNewest()) return;
    if (typeof found === "string") setNotice(found);
    else setArtifact(found);
  });

  // Whoever opens another place, such as by a link or a notification, wants to see that.
  useEffect(() => {
    const close = () => {
      begin();
      setArtifact(null);
    };
    return onPlaceLeft(close);
  }, [begin]);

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
