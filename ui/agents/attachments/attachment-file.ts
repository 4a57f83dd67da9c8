/**
 * Decides which files can be attached, how each is read and how its size is written. The limit is
 * 1,048,576 bytes, and a file of exactly that size still passes in attachFile.
 */
export const MAX_ATTACHMENT_BYTES = 1024 * 1024;

/** Read as text whatever type the system gives them. */
export const TEXT_ATTACHMENT_EXTENSIONS =
  ".txt .md .markdown .csv .json .xml .html .css .js .ts .tsx .jsx .py .rb .go .rs .java .c .cpp .h .yaml .yml .toml .ini .cfg .env .sh .bat .sql .log .svelte .vue".split(
    " ",
  );
export const IMAGE_ATTACHMENT_TYPES = ["image/png", "image/jpeg", "image/gif", "image/webp", "image/svg+xml"];
export const ATTACHMENT_ACCEPT = [...TEXT_ATTACHMENT_EXTENSIONS, ...IMAGE_ATTACHMENT_TYPES].join(",");

/**
 * The type is asked first, then the ending. "main.ts" reported as "video/mp2t" still counts as
 * text, because ".ts" is listed.
 */
export function isTextAttachment({ type, name }: Pick<File, "type" | "name">): boolean {
  if (type.startsWith("text/") || type === "application/json") return true;
  return TEXT_ATTACHMENT_EXTENSIONS.includes(`.${name.split(".").at(-1)?.toLowerCase()}`);
}

export const readFileAsText = (file: Blob): Promise<string> => file.text();

/**
 * Wraps the reader's events in a promise, so that a failed read rejects.
 */
export const readFileAsDataUrl = (file: Blob): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });

/**
 * Steps are of 1024: 1536 bytes give "1.5 KB".
 */
export function formatByteSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 ** 2) return `${(bytes / 1024).toFixed(1)} KB`;
  return `${(bytes / 1024 ** 2).toFixed(1)} MB`;
}
