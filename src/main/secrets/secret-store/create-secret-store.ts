import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import type { Keychain } from "../../../shell";
import { restrictPath as restrictToUser } from "../windows-acl";
import {
  BLOB_VERSION,
  createCurrentEnvelope,
  type DataKey,
  decryptPayload,
  type Envelope,
  envelopeFingerprint,
  LEGACY_BLOB_VERSION,
  parseMap,
  readEnvelope,
  type SecretMap,
} from "./envelope";
import { SecretStoreContentionError, SecretStoreLockedError, SecretStoreUnreachableError } from "./errors";
import { errorCode, realFiles, type StoreFiles } from "./files";
import { createKeyCustody } from "./key-custody";
import { createLockFolder, type Lock } from "./lock-folder";
import { type Environment, resolvePlaceholders } from "./placeholders";
import { type BlobIdentity, RollbackFloor } from "./rollback-floor";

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

interface StoredBlob extends BlobIdentity {
  envelope: Envelope;
}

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

  let dataKey: DataKey | null = null;
  let cache: (BlobIdentity & { map: SecretMap }) | null = null;
  let preparing: Promise<StoreState> | null = null;

  /** Null only when there is no file. One that cannot be read is never taken for an empty store. */
  function readBlob(): StoredBlob | null {
    let text: string;
    try {
      text = files.readFileSync(blobPath, "utf8");
    } catch (error) {
      if (errorCode(error) === "ENOENT") return null;
      throw new SecretStoreLockedError();
    }
    const envelope = readEnvelope(text);
    return { envelope, generation: envelope.generation, fingerprint: envelopeFingerprint(envelope) };
  }

  function decryptEnvelope(envelope: Envelope): SecretMap {
    try {
      if (envelope.version === LEGACY_BLOB_VERSION) return parseMap(custody.decryptLegacy(envelope.blob));
      if (dataKey) return parseMap(decryptPayload(envelope, dataKey));
    } catch {
      // Damaged or encrypted with another key: to the caller it is the same.
    }
    throw new SecretStoreLockedError();
  }

  function openTrusted(blob: StoredBlob): SecretMap {
    if (floor.refuses(blob)) throw new SecretStoreLockedError();
    return decryptEnvelope(blob.envelope);
  }

  function remember(map: SecretMap, { generation, fingerprint }: BlobIdentity): void {
    cache = { map, generation, fingerprint };
    floor.raiseTo(cache);
  }

  function forget(): void {
    dataKey = null;
    cache = null;
  }

  function probe(): StoreState {
    if (!custody.encryptionAvailable()) return PROBE.UNREACHABLE;
    // Read before the blob: another process may write both in between, the blob first.
    floor.loadOnce();
    try {
      const blob = readBlob();
      if (!blob) cache = null;
      else if (blob.fingerprint !== cache?.fingerprint || floor.refuses(blob)) remember(openTrusted(blob), blob);
      return PROBE.READY;
    } catch {
      cache = null;
      return PROBE.LOCKED;
    }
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

  const generationAfter = (blob: StoredBlob | null) => Math.max(blob?.generation ?? 0, floor.highWaterGeneration) + 1;

  function isNewerThanBlob(generation: number): boolean {
    try {
      return generation > (readBlob()?.generation ?? 0);
    } catch {
      return true;
    }
  }

  /** Should this fail, the mark in memory still protects this process, and the next commit writes it again. */
  const persistFloor = (lock: Lock) => lockFolder.replaceFile(lock, "floor", floor.path, floor.toText());

  /** False when the lock was lost or the disk refused; the blob is then as it was. */
  function commit(map: SecretMap, generation: number, lock: Lock): boolean {
    if (!dataKey) throw new SecretStoreLockedError();
    const mapText = JSON.stringify(map);
    const committed = parseMap(mapText);
    const envelope = createCurrentEnvelope(mapText, generation, dataKey);
    const isNewer = () => isNewerThanBlob(generation);
    if (!lockFolder.replaceFile(lock, "commit", blobPath, JSON.stringify(envelope), isNewer)) return false;
    remember(committed, { generation, fingerprint: envelopeFingerprint(envelope) });
    persistFloor(lock);
    return true;
  }

  /** Gets the data key ready. Null when the lock was lost on the way. */
  async function preparePass(lock: Lock): Promise<StoreState | null> {
    try {
      const blob = readBlob();
      let map: SecretMap = {};
      if (blob?.envelope.version === BLOB_VERSION) {
        const { key, shouldWrapAnew } = await custody.unwrap(blob.envelope.wrappedKey);
        dataKey = key;
        map = openTrusted(blob);
        if (!shouldWrapAnew) {
          remember(map, blob);
          return PROBE.READY;
        }
        dataKey = await custody.wrap(key.bytes);
      } else {
        if (blob) map = openTrusted(blob);
        dataKey = await custody.createKey();
      }
      return commit(map, generationAfter(blob), lock) ? PROBE.READY : null;
    } catch {
      forget();
      return PROBE.LOCKED;
    }
  }

  function holdsKeyOfBlob(): boolean {
    try {
      const envelope = readBlob()?.envelope;
      return envelope?.version === BLOB_VERSION && envelope.wrappedKey === dataKey?.wrapped;
    } catch {
      return false;
    }
  }

  async function unlock(): Promise<StoreState> {
    if (holdsKeyOfBlob()) return probe();
    if (!(await custody.asyncEncryptionAvailable())) {
      forget();
      return PROBE.UNREACHABLE;
    }
    floor.loadOnce();
    for (let attempt = 0; attempt < RMW_ATTEMPTS; attempt++) {
      const state = await underLock(preparePass);
      if (state) return state;
    }
    return PROBE.LOCKED;
  }

  /** Must run once before an existing blob can be read; until then it counts as locked. */
  function prepare(): Promise<StoreState> {
    preparing ??= unlock().finally(() => {
      preparing = null;
    });
    return preparing;
  }

  /** What a write builds on: never the cache, always the file as it is under the lock. */
  function readForWrite(): { map: SecretMap; generation: number } {
    const blob = readBlob();
    const map = blob ? openTrusted(blob) : parseMap("{}");
    // Another process may have wrapped the same key anew; its wrapping is the one to keep.
    if (dataKey && blob?.envelope.version === BLOB_VERSION) dataKey.wrapped = blob.envelope.wrappedKey;
    return { map, generation: generationAfter(blob) };
  }

  async function mutate(change: (map: SecretMap) => void): Promise<void> {
    await prepare();
    assertReady();
    for (let attempt = 0; attempt < RMW_ATTEMPTS; attempt++) {
      const isCommitted = await underLock((lock) => {
        const { map, generation } = readForWrite();
        change(map);
        return commit(map, generation, lock);
      });
      if (isCommitted) return;
    }
    throw new SecretStoreContentionError(lockFolder.path);
  }

  async function runExclusive<T>(work: (section: ExclusiveSection) => T | Promise<T>): Promise<T> {
    await prepare();
    assertReady();
    return underLock((lock) => {
      const { map, generation } = readForWrite();
      const section: ExclusiveSection = {
        map,
        write() {
          if (!commit(section.map, generation, lock)) throw new SecretStoreContentionError(lockFolder.path);
        },
        reload() {
          const blob = readBlob();
          return blob ? decryptEnvelope(blob.envelope) : parseMap("{}");
        },
      };
      return work(section);
    });
  }

  function getSecret(key: string): string | null {
    assertReady();
    const value = cache?.map[key];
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

  function isBlobPresent(): boolean {
    try {
      files.lstatSync(blobPath);
      return true;
    } catch {
      return false;
    }
  }

  /** Holds no key name and no value. */
  function status(): SecretStoreStatus {
    return {
      state: probe(),
      backend: "keychain-wrapped-key.v2",
      provider: custody.provider(),
      initialized: dataKey !== null,
      encryptedBlobPresent: isBlobPresent(),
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
