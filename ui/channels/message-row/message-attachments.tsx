import { API_BASE, Button, bytesOfDataUrl, formatFileSize, Icon, LoadedImage, shownText, useFileAddress } from "@core";
import { File, Image } from "lucide-react";
import { useMemo, useReducer, useState } from "react";
import { SafeLink } from "../../agents";
import { ImageLightbox } from "../blocks";
import { isPictureType } from "../files/channel-files";
import type { MessageAttachment, Skin } from "../record";

export const attachmentUrl = (id: string): string => `${API_BASE}/api/channels/attachment/${encodeURIComponent(id)}`;

/** A picture that is still on its way goes by its own content. */
function usePictureUrl({ id, fileType, file }: MessageAttachment): string | undefined {
  const isOnItsWay = id.startsWith("data:image/");
  const own = useMemo(
    () => (isOnItsWay ? (file ?? new Blob([bytesOfDataUrl(id)], { type: fileType })) : undefined),
    [isOnItsWay, file, id, fileType],
  );
  const address = useFileAddress(own);
  return isOnItsWay ? address : attachmentUrl(id);
}

const isImage = ({ fileType }: MessageAttachment) => !fileType || isPictureType(fileType);

function Caption({ file }: { file: MessageAttachment }) {
  return (
    <>
      <Icon icon={isImage(file) ? Image : File} size="sm" />
      <span className="cut">{shownText(file.fileName)}</span>
      <span className="shot-size">{formatFileSize(file.fileSize)}</span>
    </>
  );
}

interface PictureProps {
  file: MessageAttachment;
  isNew: boolean;
  onOpen: () => void;
}

/** One that can't be shown here, or is too large to, stands there as other files do; it still opens. */
function Picture({ file, isNew, onOpen }: PictureProps) {
  const url = usePictureUrl(file);
  const [isBroken, setBroken] = useState(false);
  if (isBroken) {
    return (
      <button type="button" className="shot file" title={shownText(file.fileName)} onClick={onOpen}>
        <Caption file={file} />
      </button>
    );
  }
  return (
    <figure className="shot">
      <button type="button" onClick={onOpen}>
        <LoadedImage
          src={url}
          alt={shownText(file.fileName)}
          loading="lazy"
          width={file.width ?? undefined}
          height={file.height ?? undefined}
          onError={() => setBroken(true)}
        />
      </button>
      {isNew && (
        <figcaption title={shownText(file.fileName)}>
          <Caption file={file} />
        </figcaption>
      )}
    </figure>
  );
}

/** One of them over the whole window. */
export function PictureLightbox({ file, onClose }: Pick<PictureProps, "file"> & { onClose: () => void }) {
  return <ImageLightbox url={usePictureUrl(file) ?? ""} fileName={file.fileName} onClose={onClose} />;
}

export interface MessageAttachmentsProps {
  files: MessageAttachment[];
  skin: Skin;
  onOpenImage: (file: MessageAttachment) => void;
}

/** One message may have hundreds. */
const SHOWN_AT_FIRST = 50;

/** The files of a message. A picture keeps its place while it loads, as far as its size is known. */
export function MessageAttachments({ files, skin, onOpenImage }: MessageAttachmentsProps) {
  const isNew = skin === "new";
  const [hasAll, showAll] = useReducer(() => true, files.length <= SHOWN_AT_FIRST);
  // On its way, the same picture twice has one id.
  const keyOf = (file: MessageAttachment, place: number) => `${place} ${file.id}`;
  return (
    <div className="shots">
      {(hasAll ? files : files.slice(0, SHOWN_AT_FIRST)).map((file, place) =>
        isImage(file) ? (
          <Picture key={keyOf(file, place)} file={file} isNew={isNew} onOpen={() => onOpenImage(file)} />
        ) : (
          <SafeLink
            key={keyOf(file, place)}
            className="shot file"
            href={attachmentUrl(file.id)}
            title={shownText(file.fileName)}
          >
            <Caption file={file} />
          </SafeLink>
        ),
      )}
      {!hasAll && (
        <Button small onClick={showAll}>
          {`Show ${files.length - SHOWN_AT_FIRST} more files`}
        </Button>
      )}
    </div>
  );
}
