import { randomBytes } from "node:crypto";
import { join } from "node:path";
import { z } from "zod";
import type { restrictPath as restrictToUser } from "../windows-acl";
import { SecretStoreContentionError } from "./errors";
import { errorCode, type StoreFiles } from "./files";

const OWNER_FILE = "owner.json";
const RETRY_MS = 40;
const MIN_HEARTBEAT_MS = 50;

const ownerSchema = z.object({ token: z.string(), ts: z.number().optional().catch(undefined) });

export interface LockFolderOptions {
  path: string;
  files: StoreFiles;
  restrictPath: typeof restrictToUser;
  timeoutMs: number;
  staleMs: number;
  sleep: (ms: number) => Promise<void>;
  now: () => number;
  monotonicNow: () => number;
}

/** One holding of the lock. */
export interface Lock {
  readonly token: string;
  /** Somebody else took the lock over. */
  lost: boolean;
  heartbeat?: NodeJS.Timeout;
}

interface FileMove {
  name: string;
  target: string;
  text: string;
  /** Must outlast a power failure right after the move. */
  lasting?: boolean;
  /** The last word, asked when the file is ready to go. */
  mayMove: () => boolean;
}

export type LockFolder = ReturnType<typeof createLockFolder>;

/**
 * A lock between processes: whoever creates the folder holds it, for as long as the owner file in it is renewed. A
 * holder that is blocked (a keychain prompt can do that) cannot renew it and may be taken over; what it writes when it
 * wakes must then come to nothing. `replaceFile` sees to that.
 */
export function createLockFolder(options: LockFolderOptions) {
  const { path, files, restrictPath, staleMs, now, monotonicNow } = options;
  const ownerPath = join(path, OWNER_FILE);
  const heartbeatMs = Math.max(MIN_HEARTBEAT_MS, Math.floor(staleMs / 4));
  const shortName = (token: string) => token.slice(0, 8);

  function readOwner() {
    try {
      return ownerSchema.parse(JSON.parse(files.readFileSync(ownerPath, "utf8")));
    } catch {
      return null;
    }
  }

  const ownsLock = (lock: Lock) => !lock.lost && readOwner()?.token === lock.token;

  /**
   * Writes a file in the lock folder and moves it to its place with one rename. A takeover moves the folder away with
   * all that is in it, so the rename of a holder that lost the lock after its last check finds nothing to move.
   */
  function moveFromFolder(lock: Lock, { name, target, text, lasting = false, mayMove }: FileMove): boolean {
    const staged = join(path, `${name}.${shortName(lock.token)}.tmp`);
    try {
      files.writeFileSync(staged, text, { flush: lasting });
      restrictPath(staged);
      if (!mayMove()) return false;
      files.renameSync(staged, target);
      return true;
    } finally {
      removeQuietly(staged);
    }
  }

  /** False, with nothing changed, when the lock is lost, `mayReplace` refuses or the disk does. */
  function replaceFile(lock: Lock, name: string, target: string, text: string, mayReplace = () => true): boolean {
    const mayMove = () => mayReplace() && ownsLock(lock);
    try {
      return ownsLock(lock) && moveFromFolder(lock, { name, target, text, lasting: true, mayMove });
    } catch {
      return false;
    }
  }

  function writeOwnerFile(lock: Lock, mayMove: () => boolean): boolean {
    const text = JSON.stringify({ token: lock.token, pid: process.pid, ts: now() });
    if (!moveFromFolder(lock, { name: OWNER_FILE, target: ownerPath, text, mayMove })) return false;
    restrictPath(ownerPath);
    return true;
  }

  function renew(lock: Lock): void {
    try {
      if (ownsLock(lock)) writeOwnerFile(lock, () => ownsLock(lock));
      else lock.lost = true;
    } catch {
      // The lease may run out; the holder's writes are refused then, and it starts anew.
    }
  }

  function createFolder(): boolean {
    try {
      files.mkdirSync(path);
      return true;
    } catch (error) {
      if (errorCode(error) === "EEXIST") return false;
      throw error;
    }
  }

  /** False when the folder was taken over before the owner's name was in it. */
  function claim(lock: Lock): boolean {
    try {
      restrictPath(path, { directory: true });
      if (!writeOwnerFile(lock, () => readOwner() === null)) return false;
    } catch (error) {
      if (errorCode(error) === "ENOENT") return false;
      const owner = readOwner();
      if (!owner || owner.token === lock.token) removeQuietly(path);
      throw error;
    }
    lock.heartbeat = setInterval(() => renew(lock), heartbeatMs);
    lock.heartbeat.unref();
    return true;
  }

  function folderTime(): number | null {
    try {
      return files.lstatSync(path).mtimeMs;
    } catch {
      return null;
    }
  }

  /** A stamp far in the future is no lease either: the clock was wrong when it was written, and its holder is gone. */
  const isStale = (stamp: number) => Math.abs(now() - stamp) > staleMs;

  /** One rename, so that the folder is there whole or not at all; what is left under the other name harms nobody. */
  function moveAway(token: string): boolean {
    const aside = `${path}.stale.${shortName(token)}`;
    try {
      files.renameSync(path, aside);
    } catch {
      return false;
    }
    removeQuietly(aside);
    return true;
  }

  function removeQuietly(target: string): void {
    try {
      files.rmSync(target, { recursive: true, force: true, maxRetries: 5, retryDelay: 20 });
    } catch {}
  }

  /** Only from the owner that was judged, if there was one: somebody may have taken its place by now. */
  function tryStealLock(lock: Lock, expectedToken: string | null): void {
    if (expectedToken === null || readOwner()?.token === expectedToken) moveAway(lock.token);
  }

  async function acquireLock(): Promise<Lock> {
    const lock: Lock = { token: randomBytes(16).toString("hex"), lost: false };
    const deadline = monotonicNow() + options.timeoutMs;
    for (;;) {
      if (createFolder() && claim(lock)) return lock;
      const owner = readOwner();
      const stamp = owner?.ts ?? folderTime();
      if (stamp !== null && isStale(stamp)) tryStealLock(lock, owner?.ts === undefined ? null : owner.token);
      if (monotonicNow() >= deadline) throw new SecretStoreContentionError(path);
      // A folder that has gone by now was released: no need to wait.
      if (stamp !== null) await options.sleep(RETRY_MS);
    }
  }

  function releaseLock(lock: Lock): void {
    clearInterval(lock.heartbeat);
    // Windows refuses to move a folder while somebody reads a file in it.
    if (ownsLock(lock) && !moveAway(lock.token)) removeQuietly(path);
  }

  return { path, acquireLock, releaseLock, replaceFile };
}
