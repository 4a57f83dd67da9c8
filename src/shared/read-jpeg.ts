/** Photos are drawn in some ten passes. */
const MOST_PASSES = 100;

export interface Jpeg {
  /** All that are drawn. To a page a picture may give itself out for a small one. */
  pixels: number;
  /** It is drawn over itself for seconds or hours: a pass over all of a large picture is written in twenty bytes. */
  isEndless: boolean;
}

/** Null where `bytes` don't tell yet; unless they are the whole file, there are more. Other pictures have nothing of it. */
export function readJpeg(bytes: Uint8Array, isWhole: boolean): Jpeg | null {
  const jpeg = { pixels: 0, isEndless: false };
  if (bytes[0] !== 0xff || bytes[1] !== 0xd8) return jpeg;
  const numberAt = (place: number) => ((bytes[place] ?? 0) << 8) | (bytes[place + 1] ?? 0);
  let passes = 0;
  for (let place = bytes.indexOf(0xff, 2); place >= 0 && place + 1 < bytes.length; place = bytes.indexOf(0xff, place)) {
    const marker = bytes[place + 1] as number;
    place += marker === 0xff ? 1 : 2;
    if (marker === 0xd9) return jpeg;
    // Each but these begins a part that says how long it is, and may hold anything.
    if (marker === 0xff || marker < 0xc0 || (marker >= 0xd0 && marker < 0xd9)) continue;
    if (marker < 0xd0 && ![0xc4, 0xc8, 0xcc].includes(marker)) {
      if (place + 7 > bytes.length) break;
      jpeg.pixels = numberAt(place + 3) * numberAt(place + 5);
      // Those of the other kinds write down every point in each pass.
      if (marker % 4 !== 2) return jpeg;
    }
    if (marker === 0xda && ++passes > MOST_PASSES) return { ...jpeg, isEndless: true };
    place += numberAt(place);
  }
  return isWhole ? jpeg : null;
}
