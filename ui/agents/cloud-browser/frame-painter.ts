import { PICTURE } from "./cloud-input";

/** Draws the newest picture as soon as the one before is decoded; those between are left out. */
export function createFramePainter(canvas: () => HTMLCanvasElement | null) {
  let isDecoding = false;
  let waiting: Uint8Array | null = null;

  return async function paint(jpeg: Uint8Array): Promise<void> {
    waiting = jpeg;
    if (isDecoding) return;
    isDecoding = true;
    while (waiting) {
      const next: Uint8Array = waiting;
      waiting = null;
      try {
        const picture = await createImageBitmap(new Blob([Uint8Array.from(next)], { type: "image/jpeg" }));
        canvas()?.getContext("2d")?.drawImage(picture, 0, 0, PICTURE.width, PICTURE.height);
        picture.close();
      } catch {
        // The next one is on its way.
      }
    }
    isDecoding = false;
  };
}
