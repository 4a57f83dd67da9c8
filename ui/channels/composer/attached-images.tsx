/*
 * Lists the pending images of a draft with their size and a button that removes them from the
 * draft, and draws nothing when there are none.
 */
import { IconButton, LoadedImage, useFileAddress } from "@core";
import { X } from "lucide-react";
import type { PendingImage } from "./pending-image";
import type { Composer } from "./use-composer";

/**
 * A component of its own because useFileAddress is a hook and cannot be called inside the map.
 */
function AttachedImage({ image: { file } }: { image: PendingImage }) {
  return <LoadedImage src={useFileAddress(file)} alt={file.name} />;
}

/** The images that go out with the message. */
export function AttachedImages({ composer: { images, draft, box } }: { composer: Composer }) {
  if (images.length === 0) return null;
  const remove = (image: PendingImage) => {
    // Compares by identity, so of two files with the same name only the chosen one goes.
    draft.changeImages((before) => before.filter((other) => other !== image));
    box.current?.focus();
  };
  return (
    <ul className="attached" aria-label="Attached images">
      {images.map((image, index) => (
        <li key={`${index} ${image.file.name}`}>
          <AttachedImage image={image} />
          <span className="meta">{Math.round(image.file.size / 1024)}KB</span>
          <IconButton icon={X} size="sm" label={`Remove ${image.file.name}`} onClick={() => remove(image)} />
        </li>
      ))}
    </ul>
  );
}
