import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { messageOf } from "../shared/message-of";
import type { Keychain } from "./types";

const FORMAT = Buffer.from("tk1");
const IV_BYTES = 12;
const TAG_BYTES = 16;
const KEY_BYTES = 32;
/** A refusal that takes this long came from a person who was asked to unlock the key ring, or from nobody at all. */
const ASKED_A_PERSON_MS = 1_000;

/** Where the one key lies that all texts are encrypted with. */
export interface KeyStore {
  name: string;
  read(): string | null;
  write(key: string): void;
  /** Reads it while the program goes on; only where a person may be asked first. */
  readAsync?(): Promise<string | null>;
}

/** The operating system's key ring. It is loaded when first asked, since some systems then ask their user to unlock it. */
export function systemKeyStore(account = "storage-key"): KeyStore {
  const keyring = (): typeof import("@napi-rs/keyring") => createRequire(import.meta.url)("@napi-rs/keyring");
  // Without this, Linux may fall back to the kernel's key ring, which forgets everything at a restart.
  const options = { linux: { store: "secret-service" } } as const;
  const entry = () => new (keyring().Entry)("Tamberlyn", account, options);
  const names: { [platform: string]: string } = { win32: "dpapi", darwin: "keychain" };
  return {
    name: names[process.platform] ?? "secret_service",
    read: () => entry().getPassword(),
    write: (key) => entry().setPassword(key),
    readAsync: async () => (await new (keyring().AsyncEntry)("Tamberlyn", account, options).getPassword()) ?? null,
  };
}

/** For development and tests on machines without a key ring. */
export function fileKeyStore(path: string): KeyStore {
  return {
    name: "key_file",
    read() {
      try {
        return readFileSync(path, "utf8").trim();
      } catch (error) {
        if (error instanceof Error && "code" in error && error.code === "ENOENT") return null;
        throw error;
      }
    },
    // Of two processes that begin at once, the second takes the first one's key.
    write: (key) => writeFileSync(path, key, { mode: 0o600, flag: "wx" }),
  };
}

function keyFrom(text: string): Buffer {
  const bytes = Buffer.from(text, "base64");
  if (bytes.length !== KEY_BYTES) throw new Error("The key ring holds no usable key");
  return bytes;
}

export interface AskingKeychain extends Keychain {
  /** Has its user asked, if need be, before anything needs the key: that would wait for the answer, and all else with it. */
  unlock(): Promise<void>;
  isAsking(): boolean;
}

export function createKeychain(store: KeyStore): AskingKeychain {
  let key: Buffer | null = null;
  let refusal: unknown = null;
  let isAsking = false;

  /** Nobody is asked twice in one run; the question would come back with every text that is read or written. */
  function theKey(): Buffer {
    if (key) return key;
    if (refusal) throw refusal;
    const askedAt = performance.now();
    try {
      key = readOrMakeKey();
      return key;
    } catch (error) {
      noteRefusal(error, askedAt);
      throw error;
    }
  }

  function noteRefusal(error: unknown, askedAt: number): void {
    const isAnswer = /prompt was dismissed/.test(messageOf(error));
    if (isAnswer || performance.now() - askedAt >= ASKED_A_PERSON_MS) refusal = error;
  }

  async function unlock(): Promise<void> {
    const askedAt = performance.now();
    isAsking = true;
    try {
      const text = await store.readAsync?.();
      if (text) key = keyFrom(text);
    } catch (error) {
      noteRefusal(error, askedAt);
    } finally {
      isAsking = false;
    }
  }

  function readOrMakeKey(): Buffer {
    let text = store.read();
    if (text === null) {
      const fresh = randomBytes(KEY_BYTES).toString("base64");
      try {
        store.write(fresh);
      } catch (error) {
        if (store.read() === null) throw error;
      }
      // What the key ring gives back counts, not what was handed to it.
      text = store.read();
    }
    return keyFrom(text ?? "");
  }

  function encrypt(text: string): Buffer {
    const iv = randomBytes(IV_BYTES);
    const cipher = createCipheriv("aes-256-gcm", theKey(), iv);
    const body = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
    return Buffer.concat([FORMAT, iv, cipher.getAuthTag(), body]);
  }

  function decrypt(bytes: Buffer): string {
    const ivEnd = FORMAT.length + IV_BYTES;
    const tagEnd = ivEnd + TAG_BYTES;
    if (bytes.length < tagEnd || !bytes.subarray(0, FORMAT.length).equals(FORMAT))
      throw new Error("This was not encrypted with the key ring");
    const decipher = createDecipheriv("aes-256-gcm", theKey(), bytes.subarray(FORMAT.length, ivEnd));
    decipher.setAuthTag(bytes.subarray(ivEnd, tagEnd));
    return Buffer.concat([decipher.update(bytes.subarray(tagEnd)), decipher.final()]).toString("utf8");
  }

  function isAvailable(): boolean {
    try {
      theKey();
      return true;
    } catch {
      return false;
    }
  }

  return {
    unlock,
    isAsking: () => isAsking,
    isAvailable,
    isAvailableAsync: async () => isAvailable(),
    backend: () => store.name,
    encrypt,
    encryptAsync: async (text) => encrypt(text),
    decrypt,
    decryptAsync: async (bytes) => ({ text: decrypt(bytes), shouldReEncrypt: false }),
  };
}
