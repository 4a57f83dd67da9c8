import { fileBehind } from "@core";

/** Saves a file of the engine's. A link alone would open it: the browser takes `download` only for the page's own files. */
export async function saveFile(url: string, fileName: string): Promise<void> {
  const own = fileBehind(url);
  if (own) return saveBlob(own, fileName);
  const answer = await fetch(url);
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  saveBlob(await answer.blob(), fileName);
}

export function saveBlob(blob: Blob, fileName: string): void {
  const address = URL.createObjectURL(blob);
  const link = document.createElement("a");
  link.href = address;
  link.download = fileName;
  link.click();
  URL.revokeObjectURL(address);
}
