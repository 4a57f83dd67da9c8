import { EmptyState } from "@core";
import { useMemo, useRef } from "react";
import { type Artifact, SANDBOX_FRAME_SRC, useSandboxDocument } from "../artifacts";
import { previewDocument } from "./preview-document";

/** Runs an artifact's markup and scripts apart from the program, the network and the user's session. */
export function SandboxedPreviewFrame({ artifact }: { artifact: Artifact }) {
  const frame = useRef<HTMLIFrameElement>(null);
  const isThief = useSandboxDocument(
    frame,
    useMemo(() => previewDocument(artifact), [artifact]),
  );
  if (isThief) return <EmptyState title="Preview stopped">It kept taking the keyboard from you.</EmptyState>;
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
