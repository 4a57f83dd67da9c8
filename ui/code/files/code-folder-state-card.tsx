/*
 * Renders the card shown in place of a folder's content while it loads, when none is bound, or
 * after a failure. It only displays the state and reports clicks; picking and retrying are up to
 * the caller.
 */
import { Busy, Button, EmptyState, Icon } from "@core";
import { CircleAlert, Folder } from "lucide-react";

/**
 * Only the error has a message. The kind has to be checked before it can be read.
 */
export type CodeFolderState = { kind: "loading" } | { kind: "no-binding" } | { kind: "error"; message: string };

export interface CodeFolderStateCardProps {
  state: CodeFolderState;
  onPick: () => void;
  onRetry: () => void;
}

/** In place of a folder that is not there, or not yet. */
export function CodeFolderStateCard({ state, onPick, onRetry }: CodeFolderStateCardProps) {
  if (state.kind === "loading") {
    return (
      <div className="blank" role="status">
        <span className="mark">
          <Busy className="tone-working" />
        </span>
        <p>Loading project folder...</p>
      </div>
    );
  }
  // Nothing has failed here, so there is no Retry, only the way to choose a folder.
  if (state.kind === "no-binding") {
    return (
      <EmptyState
        icon={Folder}
        title="No folder bound to this project"
        action={<Button onClick={onPick}>Choose folder</Button>}
      >
        Choose a folder on this computer to browse its files read-only. The binding stays on this machine.
      </EmptyState>
    );
  }
  // Only the error is left at this point. It offers both ways out, as the same folder may open on
  // another try or a different one may be needed. The alert role has it announced, where loading
  // is a mere status.
  return (
    <div className="blank" role="alert">
      <Icon icon={CircleAlert} className="tone-danger" />
      <div>
        <h2>Could not open the folder</h2>
        <p>{state.message}</p>
        <div className="acts">
          <Button onClick={onRetry}>Retry</Button>
          <Button onClick={onPick}>Choose folder</Button>
        </div>
      </div>
    </div>
  );
}
