import { spawn } from "node:child_process";
import { existsSync, readdirSync, rmSync } from "node:fs";
import { extname, join } from "node:path";
import { z } from "zod";
import { isNewerVersion } from "../shared/newer-version";
import { Emitter } from "./emitter";
import { childEnvironment } from "./system/child-environment";
import type { UpdateClient, UpdateDescriptor, UpdateProgress } from "./types";
import { downloadInstaller, readText } from "./update-download";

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

// A digest of another type stays a digest, so that the check of the installer refuses it instead of finding none.
const digest = z.preprocess((value) => (value == null ? undefined : String(value)), z.string().optional());
const fileShape = z.object({ path: z.string().optional(), sha256: digest, sha512: digest });
const feedShape = fileShape.extend({
  version: z.string().min(1),
  files: z.array(fileShape.extend({ url: z.string() })).optional(),
});
type Feed = z.infer<typeof feedShape>;

/** Packages are opened with the system's own installer, anything else is a program that installs. */
function startInstaller(path: string, isSilent: boolean, isForceRunAfter: boolean): void {
  const isPackage = [".deb", ".rpm", ".dmg", ".pkg", ".zip"].includes(extname(path).toLowerCase());
  const flags = [
    ...(isSilent ? [process.platform === "win32" ? "/S" : "--silent"] : []),
    ...(isForceRunAfter ? ["--force-run"] : []),
  ];
  const opener = process.platform === "darwin" ? "open" : "xdg-open";
  const [program, args] = isPackage ? [opener, [path]] : [path, flags];
  spawn(program, args, { env: childEnvironment(), detached: true, stdio: "ignore" })
    .on("error", () => {})
    .unref();
}

export interface QuittingUpdateClient extends UpdateClient {
  /** Called last when the application ends. */
  installAtQuit(): void;
}

export function createUpdateClient({ version, feed, cacheFolder, quit }: UpdateOptions): QuittingUpdateClient {
  const events = new Emitter<UpdateEvents>();
  let offered: Feed | null = null;
  let pending: { path: string; version: string } | null = null;
  let checking: Promise<UpdateDescriptor | null> | null = null;
  let downloading: Promise<void> | null = null;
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

  /** Each is as large as the program. Only the one that is to be installed is still of use. */
  function removeOldInstallers(): void {
    if (!existsSync(cacheFolder)) return;
    for (const path of readdirSync(cacheFolder).map((name) => join(cacheFolder, name)))
      try {
        if (path !== pending?.path) rmSync(path, { force: true });
      } catch {
        // Some systems keep a program while it runs; it goes the next time.
      }
  }

  /** The feed names an older version by now, or none. */
  const isWithdrawn = () => !offered || (pending !== null && isNewerVersion(pending.version, offered.version));

  function forgetPending(): void {
    pending = null;
    installsAtQuit = false;
    // The file that is just being written is there, too.
    if (!downloading) removeOldInstallers();
  }

  const addressOf = (reference: string) => new URL(reference, `${feed?.replace(/\/$/, "")}/`);

  async function check(): Promise<UpdateDescriptor | null> {
    events.emit("checking-for-update", undefined);
    if (!feed) {
      events.emit("update-not-available", undefined);
      return null;
    }
    const latest = await readFeed();
    offered = isNewerVersion(latest.version, version) ? latest : null;
    if (isWithdrawn()) forgetPending();
    if (offered) events.emit("update-available", offered);
    else events.emit("update-not-available", undefined);
    if (offered && client.autoDownload) client.downloadUpdate().catch(() => {});
    return latest;
  }

  async function readFeed(): Promise<Feed> {
    const text = await readText(addressOf("latest.json"));
    try {
      return feedShape.parse(JSON.parse(text));
    } catch {
      throw new Error("The update feed cannot be read");
    }
  }

  async function download(): Promise<void> {
    const file = offered?.files?.[0] ?? offered;
    const reference = offered?.files?.[0]?.url ?? offered?.path;
    if (!offered || !reference) throw new Error("There is no update to download");
    const sha512 = file?.sha512 ?? offered.sha512;
    // Whoever guards the installation refuses a file that none of the published SHA-256 describes.
    if (!sha512 && ![offered, ...(offered.files ?? [])].some(({ sha256 }) => sha256))
      throw new Error("The update feed gives no digest, so nothing can prove the installer genuine");
    const update = offered;
    const path = await downloadInstaller({
      url: addressOf(reference),
      folder: cacheFolder,
      sha512,
      onProgress: (progress) => events.emit("download-progress", progress),
    });
    pending = { path, version: update.version };
    if (isWithdrawn()) {
      forgetPending();
      removeOldInstallers();
      throw new Error("This update has been withdrawn");
    }
    removeOldInstallers();
    installsAtQuit ||= client.autoInstallOnAppQuit;
    events.emit("update-downloaded", { ...update, downloadedFile: path });
  }

  const client: QuittingUpdateClient = {
    autoDownload: true,
    autoInstallOnAppQuit: true,
    /** Asked again while one runs, it gives that one: its end is told once. */
    checkForUpdates() {
      checking ??= failing(check).finally(() => {
        checking = null;
      });
      return checking;
    },
    /** Asked again while one runs, it gives that one: two would write the same file. */
    downloadUpdate() {
      downloading ??= failing(download).finally(() => {
        downloading = null;
      });
      return downloading;
    },
    pendingInstallerPath: () => pending?.path ?? null,
    install(isSilent, isForceRunAfter) {
      if (!pending || !existsSync(pending.path)) return false;
      startInstaller(pending.path, isSilent, isForceRunAfter);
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
