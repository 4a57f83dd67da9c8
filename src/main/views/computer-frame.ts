const HEAD_BYTES = 8;
const SMALLEST = 12;
const MAX_FRAME_BYTES = 1_500_000;
const MAX_MARKER_SCAN = 65_536;
const MAX_WIDTH = 1920;
const MAX_HEIGHT = 1200;

export interface Frame {
  ts: number;
  jpeg: Uint8Array;
}

/**
 * A time stamp and one JPEG picture, or null. The size that the picture declares is read before anybody decodes it: a small
 * file can claim to be so large that decoding it takes the page down.
 */
export function parseFrame(message: Buffer): Frame | null {
  if (message.length <= SMALLEST || message.length > MAX_FRAME_BYTES) return null;
  const size = jpegDimensions(message.subarray(HEAD_BYTES));
  if (!size || size.width < 1 || size.width > MAX_WIDTH || size.height < 1 || size.height > MAX_HEIGHT) return null;
  const ts = message.readDoubleBE(0);
  return { ts: Number.isFinite(ts) ? ts : 0, jpeg: Uint8Array.from(message.subarray(HEAD_BYTES)) };
}

const isStandalone = (marker: number) => marker === 0xd8 || marker === 0x01 || (marker >= 0xd0 && marker <= 0xd7);
const isSize = (marker: number) => marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);

export function jpegDimensions(jpeg: Buffer): { width: number; height: number } | null {
  if (jpeg.length < 2 || jpeg.readUInt16BE(0) !== 0xffd8) return null;
  const end = Math.min(jpeg.length, MAX_MARKER_SCAN);
  let at = 2;
  while (at + 4 <= end) {
    if (jpeg[at] !== 0xff) return null;
    while (jpeg[at + 1] === 0xff && at + 2 < end) at++;
    const marker = jpeg[at + 1] ?? 0;
    at += 2;
    if (isStandalone(marker)) continue;
    // The picture itself begins, or ends, without having told its size.
    if (marker === 0xd9 || marker === 0xda || at + 2 > end) return null;
    const length = jpeg.readUInt16BE(at);
    if (length < 2) return null;
    if (isSize(marker)) {
      if (length < 8 || at + 7 > jpeg.length) return null;
      return { height: jpeg.readUInt16BE(at + 3), width: jpeg.readUInt16BE(at + 5) };
    }
    at += length;
  }
  return null;
}
