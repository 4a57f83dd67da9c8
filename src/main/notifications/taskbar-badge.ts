/*
 * Shows on the taskbar icon whether anything is unread: a red dot above zero, nothing otherwise.
 */
import type { RawImage } from "../../shell";
import { getMainWindow } from "../windows/main-window";

const SIZE = 16;
const RED = [239, 68, 68];

let overlayIcon: RawImage | null = null;

/** A red dot with an anti-aliased rim, drawn once. */
export function getOverlayIcon(): RawImage {
  if (overlayIcon) return overlayIcon;
  const pixels = new Uint8Array(SIZE * SIZE * 4);
  for (let y = 0; y < SIZE; y++) {
    for (let x = 0; x < SIZE; x++) {
      // Opacity is full up to 6 pixels from the centre and fades to nothing at 7. Pixel (14, 10)
      // lies 6.32 away, giving 0.68 and an alpha of 172; pixels outside stay transparent zeros.
      const rim = Math.min(1, 7 - Math.hypot(x - 8, y - 8));
      if (rim > 0) pixels.set([...RED, Math.round(rim * 255)], (y * SIZE + x) * 4);
    }
  }
  overlayIcon = { width: SIZE, height: SIZE, pixels };
  return overlayIcon;
}

export function updateTaskbarBadge(total: number): void {
  const window = getMainWindow();
  if (!window || window.isDestroyed()) return;
  if (total > 0) window.setOverlayIcon(getOverlayIcon(), `${total} unread`);
  else window.setOverlayIcon(null, "");
}
