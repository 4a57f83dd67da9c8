import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import type { Keychain } from "../../../shell";
import { restrictPath as restrictToUser } from "../windows-acl";
import type { SecretMap } from "./envelope";
import { SecretStoreContentionError, SecretStoreLockedError, SecretStoreUnreachableError } from "./errors";
import { realFiles, type StoreFiles } from "./files";
import { createKeyCustody } from "./key-custody";
import { createLockFolder, type Lock } from "./lock-folder";
import { type Environment, resolvePlaceholders } from "./placeholders";
import { RollbackFloor } from "./rollback-floor";
import { SecretBlob } from "./secret-blob";

export const PROBE = { READY: "ready", LOCKED: "locked", UNREACHABLE: "unreachable" } as const;
export type StoreState = (typeof PROBE)[keyof typeof PROBE];

/** Reads of the latest blob and writes on top of it may lose the lock this often before they give up. */
const RMW_ATTEMPTS = 3;

export interface SecretStoreOptions {
  keychainService: Keychain;
  dir: string;
  files?: StoreFiles;
  platform?: NodeJS.Platform;
  restrictPath?: typeof restrictToUser;
  blobName?: string;
  lockName?: string;
  /** The longest wait for the lock. */
  lockTimeoutMs?: number;
  /** How long a holder that gives no sign of life keeps the lock. */
  lockStaleMs?: number;
  sleep?: (ms: number) => Promise<void>;
  now?: () => number;
  monotonicNow?: () => number;
}

export interface SecretStoreStatus {
  state: StoreState;
  backend: string;
  provider: string;
  initialized: boolean;
  encryptedBlobPresent: boolean;
}

/** What a caller may do while it holds the store's lock. */
export interface ExclusiveSection {
  /** As read from the file under the lock; to be changed in place or replaced. */
  map: SecretMap;
  /** Commits `map`, once: a second call raises a contention error. */
  write(): void;
  /** Reads the file again, as a check. */
  reload(): SecretMap;
}

export type SecretStore = ReturnType<typeof createSecretStore>;

/**
 * A small map of named secrets, encrypted in one file. The keychain wraps only the key of that file and is asked once a
 * process. Where it cannot take custody, or where the file cannot be trusted, nothing is served and nothing is written.
 */
export function createSecretStore({
  keychainService,
  dir,
  files = realFiles,
  platform = process.platform,
  restrictPath = restrictToUser,
  blobName = "secrets.v1.json",
  lockName = "secrets.v1.lock",
  lockTimeoutMs = 2_000,
  lockStaleMs = 10_000,
  sleep = (ms) => delay(ms),
  now = Date.now,
  monotonicNow = () => Math.trunc(performance.now()),
}: SecretStoreOptions) {
  const blobPath = join(dir, blobName);
  const custody = createKeyCustody(keychainService, platform);
  const floor = new RollbackFloor(`${blobPath}.floor`, files);
  const lockFolder = createLockFolder({
    path: join(dir, lockName),
    files,
    restrictPath,
    timeoutMs: lockTimeoutMs,
    staleMs: lockStaleMs,
    sleep,
    now,
    monotonicNow,
  });
  const blob = new SecretBlob(blobPath, files, custody, floor, lockFolder.replaceFile);
  let preparing: Promise<StoreState> | null = null;

  function probe(): StoreState {
    if (!custody.encryptionAvailable()) return PROBE.UNREACHABLE;
    return blob.refresh() ? PROBE.READY : PROBE.LOCKED;
  }

  function assertReady(): void {
    const state = probe();
    if (state === PROBE.UNREACHABLE) throw new SecretStoreUnreachableError();
    if (state === PROBE.LOCKED) throw new SecretStoreLockedError();
  }

  async function underLock<T>(work: (lock: Lock) => T | Promise<T>): Promise<T> {
    const lock = await lockFolder.acquireLock();
    try {
      // Another process may have raised the mark, and the blob that did it may be gone since.
      floor.loadFloor();
      return await work(lock);
    } finally {
      lockFolder.releaseLock(lock);
    }
  }

  /** Does it again while the lock is lost on the way, which `work` tells by false. */
  async function commitUnderLock(work: (lock: Lock) => boolean | Promise<boolean>): Promise<boolean> {
    for (let attempt = 0; attempt < RMW_ATTEMPTS; attempt++) if (await underLock(work)) return true;
    return false;
  }

  async function unlock(): Promise<StoreState> {
    if (blob.isOpen()) return probe();
    if (!(await custody.asyncEncryptionAvailable())) {
      blob.forget();
      return PROBE.UNREACHABLE;
    }
    floor.loadOnce();
    try {
      return (await commitUnderLock((lock) => blob.unlock(lock))) ? PROBE.READY : PROBE.LOCKED;
    } catch (error) {
      if (error instanceof SecretStoreLockedError) return PROBE.LOCKED;
      throw error;
    }
  }

  /** Must run once before an existing blob can be read; until then it counts as locked. */
  function prepare(): Promise<StoreState> {
    preparing ??= unlock().finally(() => {
      preparing = null;
    });
    return preparing;
  }

  async function mutate(change: (map: SecretMap) => void): Promise<void> {
    await prepare();
    assertReady();
    const isCommitted = await commitUnderLock((lock) => {
      const { map, generation } = blob.readForWrite();
      change(map);
      return blob.commit(map, generation, lock);
    });
    if (!isCommitted) throw new SecretStoreContentionError(lockFolder.path);
  }

  async function runExclusive<T>(work: (section: ExclusiveSection) => T | Promise<T>): Promise<T> {
    await prepare();
    assertReady();
    return underLock((lock) => {
      const { map, generation } = blob.readForWrite();
      const section: ExclusiveSection = {
        map,
        write() {
          if (!blob.commit(section.map, generation, lock)) throw new SecretStoreContentionError(lockFolder.path);
        },
        reload: () => blob.readAgain(),
      };
      return work(section);
    });
  }

  function getSecret(key: string): string | null {
    assertReady();
    const value = blob.valueOf(key);
    return typeof value === "string" ? value : null;
  }

  async function setSecret(key: string, value: string): Promise<void> {
    if (typeof key !== "string" || !key) throw new Error("secret key must be a non-empty string");
    if (typeof value !== "string" || !value) throw new Error("secret value must be a non-empty string");
    await mutate((map) => {
      map[key] = value;
    });
  }

  async function deleteSecret(key: string): Promise<void> {
    await prepare();
    if (probe() !== PROBE.READY) return;
    await mutate((map) => {
      delete map[key];
    });
  }

  async function get(key: string, env: Environment = process.env): Promise<string | null> {
    await prepare();
    const value = getSecret(key);
    return value === null ? null : resolvePlaceholders(value, env);
  }

  /** Holds no key name and no value. */
  function status(): SecretStoreStatus {
    return {
      state: probe(),
      backend: "keychain-wrapped-key.v2",
      provider: custody.provider(),
      initialized: blob.hasKey,
      encryptedBlobPresent: blob.isPresent(),
    };
  }

  return {
    blobPath,
    lockPath: lockFolder.path,
    prepare,
    probe,
    status,
    get,
    put: setSecret,
    resolve: (value: unknown, env: Environment = process.env) => resolvePlaceholders(value, env),
    getSecret,
    setSecret,
    deleteSecret,
    runExclusive,
  };
}
