/*
 * Draws the attached files as a list of removable chips. It holds no state: the parent owns the
 * list and changes it when a chip asks to be removed.
 */
import { Icon } from "@core";
import { File as FileIcon, Image, X } from "lucide-react";
import { formatByteSize, IMAGE_ATTACHMENT_TYPES } from "./attachment-file";
import type { ChatAttachment } from "./chat-attachment";
import "./attachments.css";

export interface AttachmentChipsProps {
  files: readonly ChatAttachment[];
  /**
   * The index is the file's position in the list that was last drawn.
   */
  onRemove: (index: number) => void;
}

export function AttachmentChips({ files, onRemove }: AttachmentChipsProps) {
  // Without files there is no list at all, so no empty labelled one is announced.
  if (files.length === 0) return null;
  return (
    <ul className="attachments" aria-label="Attached files">
      {files.map(({ key, name, mimeType, sizeBytes, uploading }, index) => (
        <li key={key} className="chip" title={`${name} (${formatByteSize(sizeBytes)})`}>
          <Icon icon={IMAGE_ATTACHMENT_TYPES.includes(mimeType) ? Image : FileIcon} size="sm" />
          <span className="cut">{name}</span>
          {uploading && (
            <span className="attachment-busy" role="status" aria-label="Uploading">
              ...
            </span>
          )}
          <button type="button" className="chip-x" aria-label={`Remove ${name}`} onClick={() => onRemove(index)}>
            <Icon icon={X} size="sm" />
          </button>
        </li>
      ))}
    </ul>
  );
}
