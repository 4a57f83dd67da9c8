import { bytesOfDataUrl, shownText, showToast } from "@core";

/** An image that goes out with the next message. */
export interface PendingImage {
  file: File;
  /** The file as a data URL. */
  preview: string;
  width: number;
  height: number;
}

const MAX_BYTES = 2 * 1024 * 1024;

/** An image as text, and back. */
export const writtenImage = ({ file: { name, type }, ...image }: PendingImage): string =>
  JSON.stringify({ name, type, ...image });

export function imageFrom(written: string): PendingImage {
  const { name, type, preview, width, height } = JSON.parse(written);
  return { file: fileFrom(preview, name, type), preview, width, height };
}

export function fileFrom(dataUrl: string, name: string, type: string): File {
  return new File([bytesOfDataUrl(dataUrl)], name, { type });
}

/** What can be attached of the files that the user chose, pasted or dropped. Says which are too large. */
export function attachableImages(files: Iterable<File>): File[] {
  const images = [...files].filter(({ type }) => type.startsWith("image/"));
  const [first, ...others] = images.filter(({ size }) => size > MAX_BYTES);
  if (first) {
    const what = others.length ? `${others.length + 1} pictures are` : `${shownText(first.name)} is`;
    showToast(`Not attached: ${what} larger than 2 MB.`);
  }
  return images.filter(({ size }) => size <= MAX_BYTES);
}

const readAsDataUrl = (file: File) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });

/** Fails for a file that is no image, whatever it calls itself. */
export async function readImage(file: File): Promise<PendingImage> {
  const image = new Image();
  const address = URL.createObjectURL(file);
  const isLoaded = new Promise((resolve, reject) => {
    image.onload = resolve;
    image.onerror = reject;
    image.src = address;
  });
  await isLoaded.finally(() => URL.revokeObjectURL(address));
  return { file, preview: await readAsDataUrl(file), width: image.naturalWidth, height: image.naturalHeight };
}
