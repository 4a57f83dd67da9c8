import { fetchWithTimeout, perUser, safeImageUrl, sanitizeText } from "@core";

/** What the engine found behind a link. */
export interface UnfurlPreview {
  title: string;
  description: string;
  siteName: string;
  image: string | null;
  favicon: string | null;
}

/** Null for an address without a preview. It holds for as long as the page lives and the same user is signed in. */
const unfurlCache = perUser(new Map<string, UnfurlPreview | null>());

export const knownPreview = (url: string): UnfurlPreview | null | undefined => unfurlCache.get(url);

const textOf = (value: unknown, limit: number) => (typeof value === "string" ? sanitizeText(value, limit).trim() : "");

function parsePreview(answer: unknown): UnfurlPreview | null {
  const preview = typeof answer === "object" && answer !== null && "preview" in answer ? answer.preview : null;
  if (typeof preview !== "object" || preview === null) return null;
  const { title, description, site_name, image_url, favicon_url }: Record<string, unknown> = { ...preview };
  return {
    title: textOf(title, 300),
    description: textOf(description, 1000),
    siteName: textOf(site_name, 100),
    image: safeImageUrl(image_url),
    favicon: safeImageUrl(favicon_url),
  };
}

/** A preview may take seconds, and a message may hold hundreds of links: other requests need connections, too. */
const MAX_AT_ONCE = 4;
const waiting: (() => void)[] = [];
let running = 0;

async function inTurn<T>(ask: () => Promise<T>): Promise<T> {
  if (running < MAX_AT_ONCE) running++;
  else await new Promise<void>((start) => waiting.push(start));
  try {
    return await ask();
  } finally {
    const startNext = waiting.shift();
    if (startNext) startNext();
    else running--;
  }
}

async function askForPreview(url: string, signal: AbortSignal, onAsked: () => void): Promise<UnfurlPreview | null> {
  signal.throwIfAborted();
  onAsked();
  const headers = { "Content-Type": "application/json" };
  const body = JSON.stringify({ url });
  const response = await fetchWithTimeout("/api/channels/unfurl", { method: "POST", headers, body, signal });
  return parsePreview(await response.json());
}

/**
 * The preview of an address; `onAsked` hears when its turn has come. A failure counts as none: the message still has its
 * link.
 */
export async function loadPreview(
  url: string,
  signal: AbortSignal,
  onAsked: () => void,
): Promise<UnfurlPreview | null> {
  const preview = await inTurn(() => askForPreview(url, signal, onAsked)).catch(() => null);
  if (!signal.aborted) unfurlCache.set(url, preview);
  return preview;
}
