import { API_BASE, bytesOfDataUrl, fileBehind, LARGE_PICTURE, perUser } from "@core";
import { readJpeg, USUAL_PASSES } from "@shared/read-jpeg";

export type PictureKind = "photo" | "still" | "animated" | "endless";

const LONGEST_READING = 5000;

/** In bytes: dozens of photos and screenshots would take seconds to be read to their end. */
const BEGINNING = 32_766;

/** In pixels. A PNG that shows more and more of itself takes twice as long as others. */
const MOST_INTERLACED = 75_000_000;

/** How pictures begin that may be animated, whatever they are called. */
const BEGINNINGS = Object.entries({
  "image/gif": /^GIF8/,
  "image/png": /^.PNG/,
  "image/webp": /^RIFF.{4}WEBP/s,
  "image/avif": /^.{4}ftyp/s,
});

/** All of a picture, or no more than its beginning; null where the page can't read it. */
async function contentOf(address: string, most?: number): Promise<Blob | null> {
  const file = fileBehind(address);
  if (file) return file;
  if (address.startsWith("data:")) return new Blob([bytesOfDataUrl(address, most)]);
  if (!address.startsWith(`${API_BASE}/`)) return null;
  // It has just been loaded, so this asks the browser's cache.
  const signal = AbortSignal.timeout(LONGEST_READING);
  const headers: HeadersInit = most ? { Range: `bytes=0-${most - 1}` } : {};
  const answer = await fetch(address, { cache: "force-cache", headers, signal });
  return answer.ok ? answer.blob() : null;
}

/** A PNG says so before its first picture; null where that is further on. */
function isAnimatedPng(beginning: DataView, text: string): boolean | null {
  for (let place = 8; place + 8 <= text.length; place += 12 + beginning.getUint32(place)) {
    const part = text.slice(place + 4, place + 8);
    if (part === "acTL" || part === "IDAT") return part === "acTL";
  }
  return null;
}

/** Cameras write much before the picture itself; few have to be read to their end. */
async function jpegKind(address: string, beginning: Uint8Array, pixels: number): Promise<PictureKind> {
  let jpeg = readJpeg(beginning, false);
  for (const most of [8 * BEGINNING, undefined]) {
    if (jpeg) break;
    const more = await contentOf(address, most);
    jpeg = more && readJpeg(new Uint8Array(await more.arrayBuffer()), !most);
  }
  if (!jpeg) return "still";
  if (jpeg.isEndless || (jpeg.pixels > LARGE_PICTURE && jpeg.pixels !== pixels)) return "endless";
  return jpeg.passes <= USUAL_PASSES ? "photo" : "still";
}

const kindOf = (isAnimated: boolean): PictureKind => (isAnimated ? "animated" : "still");

async function readKind(address: string, pixels: number): Promise<PictureKind | null> {
  const part = await contentOf(address, BEGINNING);
  if (!part) return null;
  const beginning = await part.slice(0, BEGINNING).arrayBuffer();
  const text = new TextDecoder("latin1").decode(beginning);
  const type = BEGINNINGS.find(([, pattern]) => pattern.test(text))?.[0];
  if (!type) return jpegKind(address, new Uint8Array(beginning), pixels);
  if (type === "image/png" && pixels > MOST_INTERLACED && text.charCodeAt(28) === 1) return "endless";
  const answer = type === "image/png" ? isAnimatedPng(new DataView(beginning), text) : null;
  if (answer !== null) return kindOf(answer);
  const whole = part.size === BEGINNING ? await contentOf(address) : part;
  if (!whole) return null;
  const decoder = new ImageDecoder({ type, data: whole.stream() });
  try {
    await decoder.completed;
    await decoder.tracks.ready;
    const { selectedTrack } = decoder.tracks;
    return selectedTrack && kindOf(selectedTrack.animated);
  } finally {
    decoder.close();
  }
}

/** Of the engine's pictures, so that they show at once when their reader comes back to them. */
const known = perUser(new Map<string, PictureKind>());

/** Null where the page can't tell, as for pictures from elsewhere. `pixels` are those that the picture says it has. */
export async function pictureKind(address: string, pixels: number): Promise<PictureKind | null> {
  const answer = known.get(address) ?? (await readKind(address, pixels).catch(() => null));
  if (answer !== null && address.startsWith("http")) known.set(address, answer);
  return answer;
}
