import { API_BASE, formatFileSize, Icon } from "@core";
import { File, Image } from "lucide-react";
import { SafeLink } from "../../agents";
import type { MessageAttachment, Skin } from "../record";

export const attachmentUrl = (id: string): string => `${API_BASE}/api/channels/attachment/${encodeURIComponent(id)}`;

const isImage = ({ fileType }: MessageAttachment) => !fileType || fileType.startsWith("image/");

function Caption({ file }: { file: MessageAttachment }) {
  return (
    <>
      <Icon icon={isImage(file) ? Image : File} size="sm" />
      <span className="cut">{file.fileName}</span>
      <span className="shot-size">{formatFileSize(file.fileSize)}</span>
    </>
  );
}

export interface MessageAttachmentsProps {
  files: MessageAttachment[];
  skin: Skin;
  onOpenImage: (file: MessageAttachment) => void;
}

/** The files of a message. A picture keeps its place while it loads, as far as its size is known. */
export function MessageAttachments({ files, skin, onOpenImage }: MessageAttachmentsProps) {
  const isNew = skin === "new";
  return (
    <div className="shots">
      {files.map((file) =>
        isImage(file) ? (
          <figure key={file.id} className="shot">
            <button type="button" onClick={() => onOpenImage(file)}>
              <img
                src={attachmentUrl(file.id)}
                alt={file.fileName}
                loading="lazy"
                width={file.width ?? undefined}
                height={file.height ?? undefined}
              />
            </button>
            {isNew && (
              <figcaption title={file.fileName}>
                <Caption file={file} />
              </figcaption>
            )}
          </figure>
        ) : (
          <SafeLink key={file.id} className="shot file" href={attachmentUrl(file.id)} title={file.fileName}>
            <Caption file={file} />
          </SafeLink>
        ),
      )}
    </div>
  );
}
