import type { PageWorld } from "./page-world";

/** Both run in the page as text. The browser lets a page write only while its window has the focus. */
export async function writeText(page: PageWorld, text: string): Promise<void> {
  await page.navigator.clipboard.writeText(text);
}

/** The clipboard takes pictures as PNG only, so every other kind is drawn anew. */
export async function writePicture(page: PageWorld, dataUrl: string): Promise<void> {
  const image = new page.Image();
  image.src = dataUrl;
  await image.decode();
  const canvas = new page.OffscreenCanvas(image.naturalWidth, image.naturalHeight);
  canvas.getContext("2d").drawImage(image, 0, 0);
  const picture = await canvas.convertToBlob({ type: "image/png" });
  await page.navigator.clipboard.write([new page.ClipboardItem({ "image/png": picture })]);
}
