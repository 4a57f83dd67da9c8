import { EmptyState } from "@core";
import { useMemo, useRef } from "react";
import { type Artifact, SANDBOX_FRAME_SRC, useSandboxDocument } from "../artifacts";
import { previewDocument } from "./preview-document";

/** Runs an artifact's markup and scripts apart from the program, the network and the user's session. */
export function SandboxedPreviewFrame({ artifact }: { artifact: Artifact }) {
  const frame = useRef<HTMLIFrameElement>(null);
  const fault = useSandboxDocument(
    frame,
    useMemo(() => previewDocument(artifact), [artifact]),
  );
  if (fault) return <EmptyState title="Preview stopped">{fault}</EmptyState>;
  return (
    <iframe
      ref={frame}
      className="artifact-preview"
      title={artifact.title}
      src={SANDBOX_FRAME_SRC}
      sandbox="allow-scripts"
    />
  );
}
