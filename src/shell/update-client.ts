import { spawn } from "node:child_process";
import { chmodSync, createWriteStream, existsSync, mkdirSync, renameSync } from "node:fs";
import { extname, join } from "node:path";
import { Transform } from "node:stream";
import { pipeline } from "node:stream/promises";
import { z } from "zod";
import { Emitter } from "./emitter";
import type { UpdateClient, UpdateDescriptor, UpdateProgress } from "./types";

interface UpdateEvents {
  "checking-for-update": undefined;
  "update-not-available": undefined;
  "update-available": UpdateDescriptor;
  "update-downloaded": UpdateDescriptor;
  "download-progress": UpdateProgress;
  error: Error;
}

export interface UpdateOptions {
  version: string;
  /** `<feed>/latest.json` describes the newest version. Without a feed there is never an update. */
  feed: string | null;
  cacheFolder: string;
  quit(): void;
}

const PROGRESS_EVERY_MS = 200;

// A digest of another type stays a digest, so that the check of the installer refuses it instead of finding none.
const digest = z.preprocess((value) => (value == null ? undefined : String(value)), z.string().optional());
const descriptorShape = z.object({
  version: z.string().min(1),
  path: z.string().optional(),
  sha256: digest,
  files: z.array(z.object({ url: z.string(), path: z.string().optional(), sha256: digest })).optional(),
});

/** By semantic versioning; a pre-release comes before its release. */
export function isNewer(version: string, than: string): boolean {
  const parts = (text: string) => {
    const [core = "", preRelease = ""] = text.replace(/^v|\+.*$/g, "").split(/-(.*)/s);
    return { numbers: core.split(".").map(Number), preRelease };
  };
  const [a, b] = [parts(version), parts(than)];
  for (let at = 0; at < 3; at++) {
    const difference = (a.numbers[at] || 0) - (b.numbers[at] || 0);
    if (difference) return difference > 0;
  }
  if (!a.preRelease || !b.preRelease) return a.preRelease === "" && b.preRelease !== "";
  return a.preRelease.localeCompare(b.preRelease, "en", { numeric: true }) > 0;
}

/** The installer keeps the last part of its address as its name. */
function fileName(url: URL): string {
  const last = url.pathname.split("/").pop() ?? "";
  const name = decodeURIComponent(last).replace(/^.*[\\/]/, "");
  if (!name || name.startsWith(".")) throw new Error("The update feed names no installer");
  return name;
}

/** Packages are opened with the system's own installer, anything else is a program that installs. */
function startInstaller(path: string, isSilent: boolean, isForceRunAfter: boolean): void {
  const isPackage = [".deb", ".rpm", ".dmg", ".pkg", ".zip"].includes(extname(path).toLowerCase());
  const flags = [
    ...(isSilent ? [process.platform === "win32" ? "/S" : "--silent"] : []),
    ...(isForceRunAfter ? ["--force-run"] : []),
  ];
  const opener = process.platform === "darwin" ? "open" : "xdg-open";
  const [program, args] = isPackage ? [opener, [path]] : [path, flags];
  spawn(program, args, { detached: true, stdio: "ignore" })
    .on("error", () => {})
    .unref();
}

export interface QuittingUpdateClient extends UpdateClient {
  /** Called last when the application ends. */
  installAtQuit(): void;
}

export function createUpdateClient({ version, feed, cacheFolder, quit }: UpdateOptions): QuittingUpdateClient {
  const events = new Emitter<UpdateEvents>();
  let offered: UpdateDescriptor | null = null;
  let pending: string | null = null;
  let installsAtQuit = false;

  async function failing<T>(work: () => Promise<T>): Promise<T> {
    try {
      return await work();
    } catch (error) {
      const failure = error instanceof Error ? error : new Error(String(error));
      events.emit("error", failure);
      throw failure;
    }
  }

  async function get(url: URL): Promise<Response> {
    const response = await fetch(url, { headers: { "cache-control": "no-cache" } });
    if (!response.ok) throw new Error(`The update server answered ${response.status}`);
    return response;
  }

  const addressOf = (reference: string) => new URL(reference, `${feed?.replace(/\/$/, "")}/`);

  async function check(): Promise<UpdateDescriptor | null> {
    events.emit("checking-for-update", undefined);
    if (!feed) {
      events.emit("update-not-available", undefined);
      return null;
    }
    const latest: UpdateDescriptor = descriptorShape.parse(await (await get(addressOf("latest.json"))).json());
    offered = isNewer(latest.version, version) ? latest : null;
    if (offered) events.emit("update-available", offered);
    else events.emit("update-not-available", undefined);
    if (offered && client.autoDownload) client.downloadUpdate().catch(() => {});
    return latest;
  }

  async function download(): Promise<void> {
    const update = offered;
    const reference = update?.files?.[0]?.url ?? update?.path;
    if (!update || !reference) throw new Error("There is no update to download");
    const url = addressOf(reference);
    const response = await get(url);
    const path = join(cacheFolder, fileName(url));
    mkdirSync(cacheFolder, { recursive: true, mode: 0o700 });
    if (!response.body) throw new Error("The update server sent no installer");
    const total = Number(response.headers.get("content-length")) || 0;
    await pipeline(response.body, progressMeter(total), createWriteStream(`${path}.part`));
    renameSync(`${path}.part`, path);
    if (process.platform !== "win32") chmodSync(path, 0o700);
    pending = path;
    installsAtQuit ||= client.autoInstallOnAppQuit;
    events.emit("update-downloaded", { ...update, downloadedFile: path });
  }

  function progressMeter(total: number): Transform {
    const start = performance.now();
    let transferred = 0;
    let last = 0;
    const report = () => {
      const seconds = (performance.now() - start) / 1000;
      const percent = total ? (transferred / total) * 100 : 0;
      events.emit("download-progress", { percent, transferred, total, bytesPerSecond: transferred / seconds });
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

  const client: QuittingUpdateClient = {
    autoDownload: true,
    autoInstallOnAppQuit: true,
    checkForUpdates: () => failing(check),
    downloadUpdate: () => failing(download),
    pendingInstallerPath: () => pending,
    install(isSilent, isForceRunAfter) {
      if (!pending || !existsSync(pending)) return false;
      startInstaller(pending, isSilent, isForceRunAfter);
      installsAtQuit = false;
      return true;
    },
    // Looked up on the object at each call: whoever guards the installation replaces `install`.
    quitAndInstall(isSilent, isForceRunAfter) {
      if (client.install(isSilent, isForceRunAfter)) quit();
    },
    installAtQuit() {
      if (installsAtQuit) client.install(true, false);
    },
    on: <Name extends keyof UpdateEvents>(event: Name, listener: (payload: UpdateEvents[Name]) => void) =>
      events.on(event, listener),
  };
  return client;
}
