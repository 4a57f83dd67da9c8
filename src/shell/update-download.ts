import { createHash } from "node:crypto";
import { chmodSync, createWriteStream, mkdirSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { Transform } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { UpdateProgress } from "./types";

const PROGRESS_EVERY_MS = 200;
const CHECK_TIMEOUT_MS = 30_000;
/** A download ends when nothing has come for this long, however large it is. */
const SILENCE_MS = 60_000;
/** Far more than the program has. What never ends would fill the disk. */
const LARGEST_INSTALLER = 2_000_000_000;

async function get(url: URL, signal: AbortSignal): Promise<Response> {
  const response = await fetch(url, { headers: { "cache-control": "no-cache" }, signal });
  if (!response.ok) throw new Error(`The update server answered ${response.status}`);
  return response;
}

/** A feed is a few lines. What answers in its place, such as a hotel's sign-in page, may never end. */
const LONGEST_FEED = 1_000_000;

export async function readText(url: URL): Promise<string> {
  const { body } = await get(url, AbortSignal.timeout(CHECK_TIMEOUT_MS));
  let text = "";
  for await (const piece of body?.pipeThrough(new TextDecoderStream()) ?? []) {
    text += piece;
    if (text.length > LONGEST_FEED) throw new Error("The update feed cannot be read");
  }
  return text;
}

/** The installer keeps the last part of its address as its name. */
function fileName(url: URL): string {
  const last = url.pathname.split("/").pop() ?? "";
  const name = decodeURIComponent(last).replace(/^.*[\\/]/, "");
  if (!name || name.startsWith(".")) throw new Error("The update feed names no installer");
  return name;
}

export interface Download {
  url: URL;
  folder: string;
  /** In base64. */
  sha512?: string;
  /** In bytes. */
  most?: number;
  onProgress(progress: UpdateProgress): void;
}

/** Gives the installer's path. Nothing lies there before all of it has come and is what the feed describes. */
export async function downloadInstaller(download: Download): Promise<string> {
  const { url, folder, sha512, most = LARGEST_INSTALLER, onProgress } = download;
  const path = join(folder, fileName(url));
  const part = `${path}.part`;
  const silence = new AbortController();
  const timer = setTimeout(() => silence.abort(new Error("The update server stopped sending")), SILENCE_MS);
  const hash = createHash("sha512");
  try {
    const { body, headers } = await get(url, silence.signal);
    if (!body) throw new Error("The update server sent no installer");
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const check = async function* (chunks: AsyncIterable<Uint8Array>) {
      let size = 0;
      for await (const chunk of chunks) {
        timer.refresh();
        size += chunk.length;
        if (size > most) throw new Error("What the update server sends is too large for an installer");
        hash.update(chunk);
        yield chunk;
      }
    };
    const meter = progressMeter(Number(headers.get("content-length")) || 0, onProgress);
    await pipeline(body, check, meter, createWriteStream(part));
    if (sha512 && sha512 !== hash.digest("base64"))
      throw new Error("The installer is not the one that the update feed describes");
    if (process.platform !== "win32") chmodSync(part, 0o700);
    renameSync(part, path);
    return path;
  } catch (error) {
    rmSync(part, { force: true });
    throw error;
  } finally {
    clearTimeout(timer);
  }
}

function progressMeter(total: number, onProgress: Download["onProgress"]): Transform {
  const start = performance.now();
  let transferred = 0;
  let last = 0;
  const report = () => {
    const seconds = (performance.now() - start) / 1000;
    const percent = total ? (transferred / total) * 100 : 0;
    onProgress({ percent, transferred, total, bytesPerSecond: transferred / seconds });
  };
  return new Transform({
    transform(chunk: Buffer, _encoding, pass) {
      transferred += chunk.length;
      if (performance.now() - last > PROGRESS_EVERY_MS) {
        last = performance.now();
        report();
      }
      pass(null, chunk);
    },
    flush(end) {
      report();
      end();
    },
  });
}
