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
import { SecretStoreLockedError } from "./errors";
import { errorCode, type StoreFiles } from "./files";
import type { KeyCustody } from "./key-custody";
import type { Lock, LockFolder } from "./lock-folder";
import type { BlobIdentity, RollbackFloor } from "./rollback-floor";

interface StoredBlob extends BlobIdentity {
  envelope: Envelope;
}

/**
 * The encrypted file with the key that opens it, and what was last read from it. Nothing is taken from a file that is
 * damaged or older than the newest one known. All that writes needs the store's lock.
 */
export class SecretBlob {
  private dataKey: DataKey | null = null;
  private cache: (BlobIdentity & { map: SecretMap }) | null = null;

  constructor(
    readonly path: string,
    private readonly files: StoreFiles,
    private readonly custody: KeyCustody,
    private readonly floor: RollbackFloor,
    private readonly replaceFile: LockFolder["replaceFile"],
  ) {}

  get hasKey(): boolean {
    return this.dataKey !== null;
  }

  isPresent(): boolean {
    try {
      this.files.lstatSync(this.path);
      return true;
    } catch {
      return false;
    }
  }

  /** Whether the key at hand is that of the file. */
  isOpen(): boolean {
    try {
      const envelope = this.read()?.envelope;
      return envelope?.version === BLOB_VERSION && envelope.wrappedKey === this.dataKey?.wrapped;
    } catch {
      return false;
    }
  }

  /** As of the last refresh. */
  valueOf(key: string): unknown {
    return this.cache?.map[key];
  }

  /** Follows what other processes have written. False when the file can't be opened or trusted. */
  refresh(): boolean {
    // Read before the blob: another process may write both in between, the blob first.
    this.floor.loadOnce();
    try {
      const blob = this.read();
      if (!blob) this.cache = null;
      else if (blob.fingerprint !== this.cache?.fingerprint || this.floor.refuses(blob))
        this.remember(this.openTrusted(blob), blob);
      return true;
    } catch {
      this.cache = null;
      return false;
    }
  }

  /** Gets the data key from the keychain, or a new one for a new file. False when the lock was lost on the way. */
  async unlock(lock: Lock): Promise<boolean> {
    try {
      const blob = this.read();
      let map: SecretMap = {};
      if (blob?.envelope.version === BLOB_VERSION) {
        const { key, shouldWrapAnew } = await this.custody.unwrap(blob.envelope.wrappedKey);
        this.dataKey = key;
        map = this.openTrusted(blob);
        if (!shouldWrapAnew) {
          this.remember(map, blob);
          return true;
        }
        this.dataKey = await this.custody.wrap(key.bytes);
      } else {
        if (blob) map = this.openTrusted(blob);
        this.dataKey = await this.custody.createKey();
      }
      return this.commit(map, this.generationAfter(blob), lock);
    } catch {
      this.forget();
      throw new SecretStoreLockedError();
    }
  }

  forget(): void {
    this.dataKey = null;
    this.cache = null;
  }

  /** What a write builds on: never the cache, always the file as it is under the lock. */
  readForWrite(): { map: SecretMap; generation: number } {
    const blob = this.read();
    const map = blob ? this.openTrusted(blob) : parseMap("{}");
    // Another process may have wrapped the same key anew; its wrapping is the one to keep.
    if (this.dataKey && blob?.envelope.version === BLOB_VERSION) this.dataKey.wrapped = blob.envelope.wrappedKey;
    return { map, generation: this.generationAfter(blob) };
  }

  readAgain(): SecretMap {
    const blob = this.read();
    return blob ? this.decrypt(blob.envelope) : parseMap("{}");
  }

  /** False when the lock was lost or the disk refused; the file is then as it was. */
  commit(map: SecretMap, generation: number, lock: Lock): boolean {
    if (!this.dataKey) throw new SecretStoreLockedError();
    const mapText = JSON.stringify(map);
    const committed = parseMap(mapText);
    const envelope = createCurrentEnvelope(mapText, generation, this.dataKey);
    const mayReplace = () => this.isOlderThan(generation);
    if (!this.replaceFile(lock, "commit", this.path, JSON.stringify(envelope), mayReplace)) return false;
    this.remember(committed, { generation, fingerprint: envelopeFingerprint(envelope) });
    // Should this fail, the mark in memory still protects this process, and the next commit writes it again.
    this.replaceFile(lock, "floor", this.floor.path, this.floor.toText());
    return true;
  }

  /** Null only when there is no file. One that cannot be read is never taken for an empty store. */
  private read(): StoredBlob | null {
    let text: string;
    try {
      text = this.files.readFileSync(this.path, "utf8");
    } catch (error) {
      if (errorCode(error) === "ENOENT") return null;
      throw new SecretStoreLockedError();
    }
    const envelope = readEnvelope(text);
    return { envelope, generation: envelope.generation, fingerprint: envelopeFingerprint(envelope) };
  }

  private openTrusted(blob: StoredBlob): SecretMap {
    if (this.floor.refuses(blob)) throw new SecretStoreLockedError();
    return this.decrypt(blob.envelope);
  }

  private decrypt(envelope: Envelope): SecretMap {
    try {
      if (envelope.version === LEGACY_BLOB_VERSION) return parseMap(this.custody.decryptLegacy(envelope.blob));
      if (this.dataKey) return parseMap(decryptPayload(envelope, this.dataKey));
    } catch {
      // Damaged or encrypted with another key: to the caller it is the same.
    }
    throw new SecretStoreLockedError();
  }

  private remember(map: SecretMap, { generation, fingerprint }: BlobIdentity): void {
    this.cache = { map, generation, fingerprint };
    this.floor.raiseTo(this.cache);
  }

  private generationAfter(blob: StoredBlob | null): number {
    return Math.max(blob?.generation ?? 0, this.floor.highWaterGeneration) + 1;
  }

  private isOlderThan(generation: number): boolean {
    try {
      return generation > (this.read()?.generation ?? 0);
    } catch {
      return true;
    }
  }
}
