/** Photos are drawn in some ten passes. */
const MOST_PASSES = 100;

/**
 * Whether a JPEG is drawn over itself so often that it takes seconds or hours: a pass over all of a large picture is written
 * in twenty bytes. Null where `bytes` are the beginning of one that doesn't tell yet.
 */
export function isEndlessJpeg(bytes: Uint8Array): boolean | null {
  if (bytes[0] !== 0xff || bytes[1] !== 0xd8) return false;
  let passes = 0;
  for (let place = bytes.indexOf(0xff, 2); place >= 0 && place + 1 < bytes.length; place = bytes.indexOf(0xff, place)) {
    const marker = bytes[place + 1] as number;
    place += marker === 0xff ? 1 : 2;
    const isEnd = marker === 0xd9;
    // Each but these begins a part that says how long it is, and may hold anything.
    if (marker === 0xff || marker < 0xc0 || (marker >= 0xd0 && marker < 0xd9)) continue;
    // Those of the other kinds write down every point in each pass.
    const isFrame = marker < 0xd0 && ![0xc4, 0xc8, 0xcc].includes(marker);
    if (isEnd || (isFrame && marker % 4 !== 2)) return false;
    if (marker === 0xda && ++passes > MOST_PASSES) return true;
    place += ((bytes[place] ?? 0) << 8) | (bytes[place + 1] ?? 0);
  }
  return null;
}
