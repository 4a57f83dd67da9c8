import type { LivePage } from "../browser/live-page";
import { readStream } from "../browser/read-stream";

export interface PageResource {
  bytes: Buffer;
  mimeType: string;
}

async function fromDataUrl(url: string): Promise<PageResource> {
  const response = await fetch(url);
  const mimeType = response.headers.get("content-type")?.split(";", 1)[0] ?? "";
  return { bytes: Buffer.from(await response.arrayBuffer()), mimeType };
}

/** What the page or one of its frames shows already is taken from there; anything else is fetched as the page would. */
export async function readResource({ session, sessions, mainFrameId }: LivePage, url: string): Promise<PageResource> {
  if (/^data:/i.test(url)) return fromDataUrl(url);
  for (const own of sessions) {
    const { frameTree } = await own.send("Page.getResourceTree");
    const frames = [frameTree];
    for (const { frame, resources, childFrames = [] } of frames) {
      frames.push(...childFrames);
      const known = resources.find((resource) => resource.url === url);
      if (!known) continue;
      const { content, base64Encoded } = await own.send("Page.getResourceContent", { frameId: frame.id, url });
      return { bytes: Buffer.from(content, base64Encoded ? "base64" : "utf8"), mimeType: known.mimeType };
    }
  }
  const options = { disableCache: false, includeCredentials: true };
  const { resource } = await session.send("Network.loadNetworkResource", { frameId: mainFrameId, url, options });
  if (!resource.success || !resource.stream) throw new Error(`${resource.netErrorName ?? "No answer"} loading ${url}`);
  const bytes = await readStream(session, resource.stream);
  const type = Object.entries(resource.headers ?? {}).find(([name]) => name.toLowerCase() === "content-type");
  return { bytes, mimeType: String(type?.[1] ?? "").split(";", 1)[0] ?? "" };
}

const PICTURE_FILE = /^[^/]{1,100}\.(avif|bmp|gif|heic|ico|jpe?g|png|tiff?|webp)$/i;

/** The name that a download is saved under unless its user says otherwise. `known` is taken if it is that of a picture. */
export function proposedName(url: string, mimeType: string, known = ""): string {
  const path = /^(https?|file):/i.test(url) ? new URL(url).pathname : "";
  const last = PICTURE_FILE.test(known) ? known : (path.split("/").pop() ?? "");
  const ending = mimeType
    .split("/")[1]
    ?.replace("jpeg", "jpg")
    .replace("svg+xml", "svg")
    .replace(/[^a-z0-9]/gi, "");
  let name = last;
  try {
    if (last !== known) name = decodeURIComponent(last);
  } catch {
    // A name with a broken escape is proposed as it stands.
  }
  name = name.replace(/[\\/:*?"<>|]/g, "_") || "download";
  return name.includes(".") || !ending ? name : `${name}.${ending}`;
}
