import { useState } from "react";
import type { PendingImage } from "../composer";
import { useStableCallback } from "../list";
import type { ChannelRealtime } from "../realtime";
import { uploadImages } from "./upload-images";
import type { ShowViewToast } from "./use-view-toast";

export type SendMessage = (
  text: string,
  images?: PendingImage[],
  parentId?: string,
  alsoSendToChannel?: boolean,
) => Promise<PendingImage[]>;

/** Sends a message with its images. Resolves to those that could not be uploaded; the rest goes out as written. */
export function useMessageSender(
  slug: string,
  send: ChannelRealtime["send"],
  showToast: ShowViewToast,
): { sendMessage: SendMessage; uploading: boolean } {
  const [uploads, setUploads] = useState(0);
  const sendMessage = useStableCallback<Parameters<SendMessage>, Promise<PendingImage[]>>(
    async (text, images = [], parentId, alsoSendToChannel) => {
      if (images.length === 0) {
        send(text, parentId, alsoSendToChannel);
        return [];
      }
      setUploads((running) => running + 1);
      const { content, failed } = await uploadImages(slug, text, images);
      setUploads((running) => running - 1);
      if (content) send(content, parentId, alsoSendToChannel);
      if (failed.length) showToast(`Could not upload ${failed.map(({ file }) => file.name || "image.png").join(", ")}`);
      return failed;
    },
  );
  return { sendMessage, uploading: uploads > 0 };
}
