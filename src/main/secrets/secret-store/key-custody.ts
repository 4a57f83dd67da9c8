import { randomBytes } from "node:crypto";
import type { Keychain } from "../../../shell";
import { DATA_KEY_BYTES, type DataKey } from "./envelope";
import { SecretStoreLockedError } from "./errors";

export type KeyCustody = ReturnType<typeof createKeyCustody>;

/** What the store asks of the operating system's keychain: to wrap and unwrap the key of its blob. */
export function createKeyCustody(keychain: Keychain, platform: NodeJS.Platform) {
  let asyncUnavailable = false;

  function encryptionAvailable(): boolean {
    try {
      // Under that name Linux keeps texts without real protection.
      if (asyncUnavailable || (platform === "linux" && keychain.backend() === "basic_text")) return false;
      return keychain.isAvailable();
    } catch {
      return false;
    }
  }

  /** Asks anew; a refusal holds until the next time. */
  async function asyncEncryptionAvailable(): Promise<boolean> {
    asyncUnavailable = false;
    try {
      asyncUnavailable = !encryptionAvailable() || !(await keychain.isAvailableAsync());
    } catch {
      asyncUnavailable = true;
    }
    return !asyncUnavailable;
  }

  async function wrap(bytes: Buffer): Promise<DataKey> {
    const wrapped = await keychain.encryptAsync(bytes.toString("base64"));
    return { bytes, wrapped: wrapped.toString("base64") };
  }

  async function unwrap(wrapped: string): Promise<{ key: DataKey; shouldWrapAnew: boolean }> {
    const { text, shouldReEncrypt } = await keychain.decryptAsync(Buffer.from(wrapped, "base64"));
    const bytes = Buffer.from(text, "base64");
    if (bytes.length !== DATA_KEY_BYTES) throw new SecretStoreLockedError();
    return { key: { bytes, wrapped }, shouldWrapAnew: shouldReEncrypt };
  }

  function provider(): string {
    if (platform === "win32") return "dpapi";
    if (platform === "darwin") return "keychain";
    try {
      return (platform === "linux" && keychain.backend()) || "unknown";
    } catch {
      return "unknown";
    }
  }

  return {
    encryptionAvailable,
    asyncEncryptionAvailable,
    createKey: () => wrap(randomBytes(DATA_KEY_BYTES)),
    wrap,
    unwrap,
    /** The blobs of the first version were encrypted by the keychain whole. */
    decryptLegacy: (blob: string) => keychain.decrypt(Buffer.from(blob, "base64")),
    provider,
  };
}
