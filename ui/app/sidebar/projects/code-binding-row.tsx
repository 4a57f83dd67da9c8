/*
 * Draws one folder binding as a sidebar row whose look and action follow row.state. A good binding
 * opens its project, a stale one can only be removed, and one that could not be checked offers a
 * retry.
 */
import { Row } from "@core";
import { FolderGit2, TriangleAlert, X } from "lucide-react";
import { RowButton } from "../rows/row-buttons";
import type { FolderBindingRow } from "./folder-bindings";

export interface CodeBindingRowProps {
  row: FolderBindingRow;
  onOpen: (row: FolderBindingRow) => void;
  onRemove: (row: FolderBindingRow) => void;
  onRetry: () => void;
}

/** A folder of this computer, and the project that it belongs to. */
export function CodeBindingRow({ row, onOpen, onRemove, onRetry }: CodeBindingRowProps) {
  const { folderLabel } = row;
  // There is no default: a state added to FolderBindingRow needs its own case, or nothing is drawn
  // for it.
  switch (row.state) {
    case "ok":
      return (
        <Row
          icon={FolderGit2}
          label={`${row.projectName} · ${row.agentName}`}
          title={`${row.projectName} (${row.agentName}): folder ${folderLabel}`}
          onClick={() => onOpen(row)}
        />
      );
    case "stale":
      return (
        <Row
          icon={TriangleAlert}
          role="group"
          aria-label={`${folderLabel}: project no longer available`}
          label={`${folderLabel} · project no longer available`}
          actions={
            <RowButton
              icon={X}
              tooltip="Remove this folder binding"
              label={`Remove folder ${folderLabel}`}
              onClick={() => onRemove(row)}
            />
          }
        />
      );
    // A failed check does not show that the project is gone, so removal is not offered. The retry
    // takes no row, as it is not about this folder alone.
    case "unknown":
      return (
        <Row
          icon={FolderGit2}
          label={`${folderLabel} · could not check, retry`}
          title="The project list could not be loaded. Click to retry."
          onClick={onRetry}
        />
      );
  }
}
