import { API_BASE, perUser } from "@core";

/** What stands behind "blob:" addresses: the page may show them, but not read them. */
export const fileBehind = new Map<string, Blob>();

const LONGEST_READING = 5000;

/** How pictures begin that may be animated, whatever they are called. */
const BEGINNINGS = Object.entries({
  "image/gif": /^GIF8/,
  "image/png": /^.PNG/,
  "image/webp": /^RIFF.{4}WEBP/s,
  "image/avif": /^.{4}ftyp/s,
});

function bytesOf(dataUrl: string): Uint8Array<ArrayBuffer> {
  const signs = atob(dataUrl.slice(dataUrl.indexOf(",") + 1));
  const bytes = new Uint8Array(signs.length);
  for (let place = 0; place < signs.length; place++) bytes[place] = signs.charCodeAt(place);
  return bytes;
}

async function contentOf(address: string): Promise<ReadableStream<Uint8Array<ArrayBuffer>> | null> {
  const file = fileBehind.get(address);
  if (file) return file.stream();
  if (address.startsWith("data:")) return new Blob([bytesOf(address)]).stream();
  if (!address.startsWith(`${API_BASE}/`)) return null;
  // It has just been loaded, so this asks the browser's cache.
  const answer = await fetch(address, { cache: "force-cache", signal: AbortSignal.timeout(LONGEST_READING) });
  return answer.ok ? answer.body : null;
}

async function readKind(address: string): Promise<boolean | null> {
  const content = await contentOf(address);
  if (!content) return null;
  const [first, data] = content.tee();
  const reader = first.getReader();
  const { value } = await reader.read();
  void reader.cancel();
  const beginning = new TextDecoder("latin1").decode(value?.subarray(0, 12));
  const type = BEGINNINGS.find(([, pattern]) => pattern.test(beginning))?.[0];
  if (!type) {
    void data.cancel();
    return false;
  }
  const decoder = new ImageDecoder({ type, data });
  try {
    await decoder.completed;
    await decoder.tracks.ready;
    return decoder.tracks.selectedTrack?.animated ?? null;
  } finally {
    decoder.close();
  }
}

/** Of the engine's pictures, so that they show at once when their reader comes back to them. */
const known = perUser(new Map<string, boolean>());

/** Null where the page can't tell, as for pictures from elsewhere. */
export async function isAnimated(address: string): Promise<boolean | null> {
  const answer = known.get(address) ?? (await readKind(address).catch(() => null));
  if (answer !== null && address.startsWith("http")) known.set(address, answer);
  return answer;
}
