/*
 * Draws one file of the list as a button that selects it, followed by icon buttons to open its run
 * and to ask about it. The row keeps no state: selection comes in through props and clicks go out
 * through callbacks.
 */
import { Icon, IconButton, mergeClassNames } from "@core";
import { Braces, Compass, File, FileText, Image, type LucideIcon, PanelsTopLeft, Table, Workflow } from "lucide-react";
import { type ArtifactKind, artifactKindLabel, isArtifactKind } from "./artifact-kinds";
import type { ArtifactSummary } from "./artifact-list";
import { artifactRunLabel } from "./file-texts";

export interface FileRowProps {
  file: ArtifactSummary;
  selected: boolean;
  onSelect: () => void;
  onOpenRun: () => void;
  onAsk: () => void;
}

/**
 * Typed as a full record, so a new kind needs an icon before this compiles. Kinds that the server
 * sends but the record lacks are caught by the guard in the row and get the plain file icon.
 */
const ICONS: Record<ArtifactKind, LucideIcon> = {
  markdown: FileText,
  html: PanelsTopLeft,
  csv: Table,
  json: Braces,
  text: FileText,
  image: Image,
  pdf: FileText,
  binary: File,
};

/**
 * Shared with the page, which finds the row's button by this id to give focus back to it.
 */
export const fileRowId = (id: string) => `file-${id}`;

/**
 * The actions sit beside the selecting button, not inside it, because buttons must not be nested.
 * Their labels carry the title, so that the same action in different rows can be told apart.
 */
export function FileRow({ file, selected, onSelect, onOpenRun, onAsk }: FileRowProps) {
  const { id, title, kind, traceId } = file;
  return (
    <li className={mergeClassNames("file-row", selected && "selected")}>
      <button
        type="button"
        id={fileRowId(id)}
        className="item act"
        aria-current={selected || undefined}
        title={title}
        onClick={onSelect}
      >
        <span className="mark">
          <Icon icon={isArtifactKind(kind) ? ICONS[kind] : File} />
        </span>
        <span className="item-body">
          <b className="cut">{title}</b>
          <span className="meta cut">
            {artifactKindLabel(kind)} · {artifactRunLabel(file)}
          </span>
        </span>
      </button>
      <span className="file-acts">
        <IconButton
          icon={Workflow}
          label={`Open run for ${title}`}
          tooltip="Open run"
          disabled={!traceId}
          onClick={onOpenRun}
        />
        <IconButton icon={Compass} label={`Ask agent about ${title}`} tooltip="Ask agent" onClick={onAsk} />
      </span>
    </li>
  );
}
