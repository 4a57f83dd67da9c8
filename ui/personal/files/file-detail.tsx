/*
 * Shows the facts of one file with buttons to open its run or ask an agent, and leaves both
 * actions to the caller. A file without a trace id has its run button disabled and a line that
 * tells why, while asking stays possible.
 */
import { Button } from "@core";
import { Compass } from "lucide-react";
import { artifactKindLabel } from "./artifact-kinds";
import type { ArtifactSummary } from "./artifact-list";
import { artifactRunLabel, formatFileListSize, formatFileTime } from "./file-texts";

export interface FileDetailProps {
  file: ArtifactSummary;
  /** Why the question could not be handed over. */
  askError: string | null;
  /**
   * Can only be called for a file with a trace id, as the button is disabled otherwise.
   */
  onOpenRun: () => void;
  onAsk: () => void;
}

export function FileDetail({ file, askError, onOpenRun, onAsk }: FileDetailProps) {
  const { kind, size, createdAt, channelSlug, traceId } = file;
  // Empty parts are filtered out before joining, so a time that gives no text leaves no stray
  // separator.
  return (
    <div className="words">
      <p className="meta">
        {[artifactKindLabel(kind), formatFileListSize(size), formatFileTime(createdAt)].filter(Boolean).join(" · ")}
      </p>
      <dl className="pairs file-facts">
        <dt>Produced by run</dt>
        <dd>{artifactRunLabel(file)}</dd>
        {channelSlug && (
          <>
            <dt>Channel</dt>
            <dd>#{channelSlug}</dd>
          </>
        )}
      </dl>
      <div className="acts">
        <Button kind="primary" disabled={!traceId} onClick={onOpenRun}>
          Open run
        </Button>
        <Button icon={Compass} onClick={onAsk}>
          Ask agent about this file
        </Button>
      </div>
      {!traceId && <p className="meta">This file is not linked to a run record.</p>}
      {askError && (
        <p className="tone-danger" role="alert">
          {askError}
        </p>
      )}
    </div>
  );
}
