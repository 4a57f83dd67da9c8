import { createHash } from "node:crypto";
import { closeSync, openSync, readSync } from "node:fs";
import { messageOf } from "../../shared/message-of";
import type { UpdateClient, UpdateDescriptor } from "../../shell";
import type { VerifyResult } from "./update-integrity";

export type InstallableUpdater = Pick<UpdateClient, "install" | "pendingInstallerPath"> & {
  __sha256GateWrapped?: true;
};

export interface InstallGateOptions {
  updater: InstallableUpdater;
  verify(download: { filePath: string | null; info: UpdateDescriptor }): Promise<VerifyResult>;
  /** The published digest of the downloaded file. */
  expectedFor?: (info: UpdateDescriptor, filePath: string) => string | null;
  publishesSha256?: (info: UpdateDescriptor) => boolean;
  hashFileSync?: (filePath: string) => string;
  log?: { warn(...values: unknown[]): void };
  /** Told whenever the updater was about to install and may not. */
  onRefused?: (reason: string) => void;
}

export interface InstallGate {
  wrapInstall(): void;
  onDownloadStarting(): void;
  onDownloadFailed(): void;
  onDownloaded(info: UpdateDescriptor): Promise<VerifyResult & { stale?: true }>;
  /** Quick, without hashing: for a friendly refusal before the application quits to install. */
  canInstall(): boolean;
}

interface Artifact {
  path: string;
  /** Lower case; null when the feed published none. */
  sha256: string | null;
}

const CHUNK = 1024 * 1024;

export function sha256FileSync(filePath: string): string {
  const hash = createHash("sha256");
  const chunk = Buffer.allocUnsafe(CHUNK);
  const file = openSync(filePath, "r");
  try {
    for (let read = readSync(file, chunk); read > 0; read = readSync(file, chunk)) hash.update(chunk.subarray(0, read));
  } finally {
    closeSync(file);
  }
  return hash.digest("hex");
}

/**
 * Decides, in the very call that would start an installer, whether those bytes may run. The verdict at the end of a
 * download only records what was verified: the file can be swapped afterwards, and the update client points at a new
 * download before it announces it, so a permission that was once given proves nothing about the bytes on disk.
 */
export function createInstallGate(options: InstallGateOptions): InstallGate {
  const { updater, verify, expectedFor, publishesSha256, hashFileSync = sha256FileSync, log, onRefused } = options;
  let verified: Artifact | null = null;
  /** The download whose verdict still runs. `isLegacy`: its feed publishes no SHA-256 at all. */
  let pending: (Artifact & { isLegacy: boolean }) | null = null;
  /** What the running download may replace; it counts again when that download fails. */
  let previous: Artifact | null = null;
  /** Raised by every start and end of a download, so that an overtaken verdict grants nothing. */
  let generation = 0;

  function publishedDigest(info: UpdateDescriptor, path: string): string | null {
    try {
      return expectedFor?.(info, path)?.toLowerCase() ?? null;
    } catch {
      return null;
    }
  }

  function isLegacyFeed(info: UpdateDescriptor): boolean {
    try {
      return publishesSha256?.(info) === false;
    } catch {
      return false;
    }
  }

  /** The reason to refuse the file, or null. */
  function refusalOfBytes(path: string, sha256: string): string | null {
    try {
      const actual = hashFileSync(path);
      return actual === sha256 ? null : `installer sha256 ${actual} ≠ published ${sha256}`;
    } catch (error) {
      return `cannot hash installer at install time: ${messageOf(error)}`;
    }
  }

  function refusal({ rehash }: { rehash: boolean }): string | null {
    const installer = updater.pendingInstallerPath();
    if (!verified) {
      if (rehash && pending && installer === pending.path) {
        if (pending.sha256) return refusalOfBytes(installer, pending.sha256);
        if (pending.isLegacy) return null;
      }
      return "no verified download for the current artifact";
    }
    if (installer !== verified.path) return "pending installer is not the verified download";
    return rehash && verified.sha256 ? refusalOfBytes(installer, verified.sha256) : null;
  }

  /** Nobody who is told may turn the refusal into an error of the update client. */
  function reportRefusal(reason: string) {
    const tell = [() => log?.warn("[auto-updater] install refused by sha256 gate:", reason), () => onRefused?.(reason)];
    for (const say of tell) {
      try {
        say();
      } catch {}
    }
  }

  return {
    wrapInstall() {
      if (updater.__sha256GateWrapped) return;
      const install = updater.install;
      updater.install = (isSilent, isForceRunAfter) => {
        const reason = refusal({ rehash: true });
        if (reason === null) return install.call(updater, isSilent, isForceRunAfter);
        reportRefusal(reason);
        return false;
      };
      updater.__sha256GateWrapped = true;
    },

    onDownloadStarting() {
      generation++;
      if (verified) previous = verified;
      else if (pending?.sha256) previous = { path: pending.path, sha256: pending.sha256 };
      verified = null;
      pending = null;
    },

    onDownloadFailed() {
      // Without a digest nothing could tell whether the failed download has touched the file.
      if (!verified && previous?.sha256) verified = previous;
      previous = null;
    },

    async onDownloaded(info) {
      const mine = ++generation;
      previous = null;
      verified = null;
      const path = info.downloadedFile || null;
      pending = path ? { path, sha256: publishedDigest(info, path), isLegacy: isLegacyFeed(info) } : null;

      let result: VerifyResult;
      try {
        result = await verify({ filePath: path, info });
      } catch (error) {
        const reason = `integrity check crashed: ${messageOf(error)}`;
        result = { ok: false, skipped: false, actual: null, expected: null, reason };
      }
      if (mine !== generation) return { ...result, stale: true };
      pending = null;
      if (!result.ok) return result;
      if (!path)
        return { ...result, ok: false, reason: "downloaded file path unavailable — cannot bind install permission" };
      verified = { path, sha256: result.skipped ? null : (result.expected?.toLowerCase() ?? null) };
      return result;
    },

    canInstall: () => refusal({ rehash: false }) === null,
  };
}
