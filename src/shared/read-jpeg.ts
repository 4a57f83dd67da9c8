/** Photos are drawn in some ten. */
export const USUAL_PASSES = 20;
const MOST_PASSES = 100;

/** In all passes together: a second. */
const MOST_POINTS = 2_000_000_000;

/** To turn a printer's four colours into those of a screen takes as long. */
const PASSES_FOR_PRINTED = 40;

export interface Jpeg {
  /** All that are drawn. To a page a picture may give itself out for a small one. */
  pixels: number;
  /** How often it is drawn over itself, or what takes as long; 0 where that is at once. */
  passes: number;
  /** It takes seconds or hours to be drawn: a pass over all of a large picture is written in twenty bytes. */
  isEndless: boolean;
}

/** Null where `bytes` don't tell yet; unless they are the whole file, there are more. Other pictures have nothing of it. */
export function readJpeg(bytes: Uint8Array, isWhole: boolean): Jpeg | null {
  const jpeg = { pixels: 0, passes: 0, isEndless: false };
  if (bytes[0] !== 0xff || bytes[1] !== 0xd8) return jpeg;
  const numberAt = (place: number) => ((bytes[place] ?? 0) << 8) | (bytes[place + 1] ?? 0);
  const addPasses = (count: number) => {
    jpeg.passes += count;
    jpeg.isEndless = jpeg.passes > MOST_PASSES || jpeg.passes * jpeg.pixels > MOST_POINTS;
  };
  for (let place = bytes.indexOf(0xff, 2); place >= 0 && place + 1 < bytes.length; place = bytes.indexOf(0xff, place)) {
    const marker = bytes[place + 1] as number;
    place += marker === 0xff ? 1 : 2;
    if (marker === 0xd9) return jpeg;
    // Each but these begins a part that says how long it is, and may hold anything.
    if (marker === 0xff || marker < 0xc0 || (marker >= 0xd0 && marker < 0xd9)) continue;
    if (marker < 0xd0 && ![0xc4, 0xc8, 0xcc].includes(marker)) {
      if (place + 8 > bytes.length) break;
      jpeg.pixels = numberAt(place + 3) * numberAt(place + 5);
      if (bytes[place + 7] === 4) addPasses(PASSES_FOR_PRINTED);
      // Those of the other kinds write down every point in each pass.
      if (marker % 4 !== 2) return jpeg;
    }
    if (marker === 0xda) addPasses(1);
    if (jpeg.isEndless) return jpeg;
    place += numberAt(place);
  }
  return isWhole ? jpeg : null;
}
