/*
 * Turns the composer's images into pictures for the realtime send, then waits to learn which were
 * refused. The key that send returns links the two steps.
 */
import { keptName, type PendingImage } from "../composer";
import { useStableCallback } from "../list";
import { type ChannelRealtime, refusedPictures, type SentPicture } from "../realtime";
import type { ShowViewToast } from "./use-view-toast";

export type SendMessage = (
  text: string,
  images?: PendingImage[],
  parentId?: string,
  alsoSendToChannel?: boolean,
) => Promise<PendingImage[]>;

/**
 * The fallback serves both the upload and the toast, so a file without a name is called the same
 * in each.
 */
const nameOf = ({ file }: PendingImage) => file.name || "image.png";

const pictureOf = (image: PendingImage): SentPicture => ({
  fileName: nameOf(image),
  fileType: image.file.type || "image/png",
  fileSize: image.file.size,
  content: image.preview,
  width: image.width,
  height: image.height,
  keptAs: keptName(image),
  file: image.file,
});

/** Sends a message with its images. Resolves to those that the engine did not take; the rest goes out as written. */
export function useMessageSender(send: ChannelRealtime["send"], showToast: ShowViewToast): SendMessage {
  return useStableCallback<Parameters<SendMessage>, Promise<PendingImage[]>>(
    async (text, images = [], parentId, alsoSendToChannel) => {
      const key = send(text, parentId, alsoSendToChannel, images.map(pictureOf));
      // A message of text alone doesn't wait for any answer about pictures.
      if (images.length === 0) return [];
      const refused = await refusedPictures(key);
      // Refused pictures are named by their position in the array given to send, so the mapping
      // must keep order and length. With [1] out of three images, the second one is handed back.
      const failed = images.filter((_, index) => refused.includes(index));
      if (failed.length) showToast(`Could not upload ${failed.map(nameOf).join(", ")}`);
      return failed;
    },
  );
}
