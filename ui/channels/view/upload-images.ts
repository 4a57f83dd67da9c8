/*
 * Sends the pending images of a message to the channel and builds the text that refers to them.
 * Each accepted upload yields an id that becomes a token in the text; each one that rejects puts
 * its image into the failed list, and the loop goes on with the next.
 */
import { requestJson } from "@core";
import type { PendingImage } from "../composer";

const UPLOAD_TIMEOUT_MS = 60_000;

function attachmentId(answer: unknown): string {
  if (typeof answer === "object" && answer !== null && "attachment" in answer) {
    const { attachment } = answer;
    if (typeof attachment === "object" && attachment !== null && "id" in attachment) return String(attachment.id);
  }
  throw new Error("The answer names no attachment");
}

const upload = (slug: string, { file, preview, width, height }: PendingImage): Promise<string> =>
  requestJson(`/api/channels/${encodeURIComponent(slug)}/attachments`, {
    method: "POST",
    timeout: UPLOAD_TIMEOUT_MS,
    json: {
      fileName: file.name || "image.png",
      fileType: file.type || "image/png",
      fileSize: file.size,
      content: preview,
      width,
      height,
    },
    parse: attachmentId,
  });

export interface TextWithImages {
  /** Refers to each uploaded image. Empty when there is nothing to send. */
  content: string;
  failed: PendingImage[];
}

/** Uploads the images of a message, one after the other, and puts them into its text. */
export async function uploadImages(slug: string, text: string, images: PendingImage[]): Promise<TextWithImages> {
  const tokens: string[] = [];
  const failed: PendingImage[] = [];
  for (const image of images) {
    // Handling the rejection here keeps uploadImages from rejecting, and waiting for each upload
    // keeps the tokens in the order of the images.
    await upload(slug, image).then(
      (id) => tokens.push(`[attachment:${id}]`),
      () => failed.push(image),
    );
  }
  // Empty parts drop out, so tokens without text don't begin with a line break.
  return { content: [text, tokens.join(" ")].filter(Boolean).join("\n"), failed };
}
