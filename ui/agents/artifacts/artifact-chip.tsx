import { cutText, Icon, openPlace, stripControlChars, useLoaded } from "@core";
import { FileText } from "lucide-react";
import type { ReactNode } from "react";
import { ARTIFACT_RECORDS } from "./artifact-record";
import "./artifacts.css";

export interface ArtifactChipProps {
  id: string;
  /** What the link says, for as long as the artifact's own title is not known. */
  children?: ReactNode;
}

/** A link to a file that a run has left on the engine. */
export function ArtifactChip({ id, children }: ArtifactChipProps) {
  const record = useLoaded(id, ARTIFACT_RECORDS).value;
  return (
    <button
      type="button"
      className="object-chip"
      title={record ? `${record.kind} artifact` : "Open artifact"}
      onClick={() => openPlace({ kind: "deliverable", id })}
    >
      <Icon icon={FileText} size="sm" />
      <span className="cut">{record ? cutText(stripControlChars(record.title), 80) : children}</span>
      {record && <span className="object-kind">{record.kind}</span>}
    </button>
  );
}
