import { requestJson, showNotice, shownText, showToast } from "@core";
import { asFields, isFilled } from "../wire-values";
import {
  formatByteSize,
  isTextAttachment,
  MAX_ATTACHMENT_BYTES,
  readFileAsDataUrl,
  readFileAsText,
} from "./attachment-file";

/** A file beside the message that is being written. */
export interface ChatAttachment {
  /** Tells two picks of the same file apart. */
  key: string;
  /** The engine's id; empty until the upload has ended, and when it failed. */
  id: string;
  name: string;
  mimeType: string;
  sizeBytes: number;
  content: string;
  uploading: boolean;
}

function parseUploadId(answer: unknown): string {
  const id = asFields(answer)?.["id"];
  if (!isFilled(id)) throw new Error("no id");
  return id;
}

/** Reads and uploads a file. It is reported twice: when the upload begins, and when it has ended. */
export async function attachFile(file: File, report: (attachment: ChatAttachment) => void): Promise<void> {
  if (file.size > MAX_ATTACHMENT_BYTES) {
    await showNotice({ title: `File too large (${formatByteSize(file.size)}). Maximum is 1 MB.` });
    return;
  }
  const mimeType = file.type || "application/octet-stream";
  const typed = file.type ? file : new Blob([file], { type: mimeType });
  const content = await (isTextAttachment(file) ? readFileAsText(file) : readFileAsDataUrl(typed));
  const { size: sizeBytes } = file;
  const name = shownText(file.name);
  const pending = { key: crypto.randomUUID(), id: "", name, mimeType, sizeBytes, content, uploading: true };
  report(pending);
  try {
    const id = await requestJson("/api/uploads", {
      method: "POST",
      json: { name, content, mimeType },
      parse: parseUploadId,
    });
    report({ ...pending, id, uploading: false });
  } catch (error) {
    console.error("Upload failed:", error);
    report({ ...pending, uploading: false });
    showToast(`Could not upload ${name}`);
  }
}

/** The list after a report. What the user has taken away meanwhile does not come back. */
export function withReport(list: readonly ChatAttachment[], report: ChatAttachment): readonly ChatAttachment[] {
  if (report.uploading) return [...list, report];
  if (!report.id) return list.filter(({ key }) => key !== report.key);
  return list.map((attachment) => (attachment.key === report.key ? report : attachment));
}
