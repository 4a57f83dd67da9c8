/*
 * Imitates the system's key ring in memory with real authenticated encryption, so a wrong
 * credential fails as it would there. Sealing uses the first credential; opening tries them in
 * order and asks for re-encryption when an older one fits. Tests change the public fields to take
 * the key ring away, and read `calls` to see how often it was used.
 */
import { createCipheriv, createDecipheriv, createHash, randomBytes } from "node:crypto";
import type { Keychain } from "../../../shell";

/**
 * SHA-256 yields exactly the 32 bytes that AES-256 needs, whatever the credential's length.
 */
const keyOf = (credential: string) => createHash("sha256").update(credential).digest();

/** A key ring for tests: `credentials` are what the user's login would unlock, the newest first. */
export class TestKeychain implements Keychain {
  /**
   * An Error here is thrown by isAvailable() and becomes a rejection in the asynchronous variant.
   */
  available: boolean | Error = true;
  backendName = "gnome_libsecret";
  calls = { encrypt: 0, decrypt: 0, encryptAsync: 0, decryptAsync: 0 };

  constructor(public credentials = ["login"]) {}

  isAvailable(): boolean {
    if (this.available instanceof Error) throw this.available;
    return this.available;
  }

  isAvailableAsync = async () => this.isAvailable();
  backend = () => this.backendName;

  encrypt(text: string): Buffer {
    this.calls.encrypt++;
    return this.seal(text);
  }

  async encryptAsync(text: string): Promise<Buffer> {
    this.calls.encryptAsync++;
    return this.seal(text);
  }

  decrypt(bytes: Buffer): string {
    this.calls.decrypt++;
    return this.open(bytes).text;
  }

  async decryptAsync(bytes: Buffer): Promise<{ text: string; shouldReEncrypt: boolean }> {
    this.calls.decryptAsync++;
    return this.open(bytes);
  }

  private seal(text: string): Buffer {
    const iv = randomBytes(12);
    const cipher = createCipheriv("aes-256-gcm", keyOf(this.credentials[0] ?? ""), iv);
    // The layout is 12 bytes of nonce, the ciphertext, then the 16-byte tag; open() slices by the
    // same sizes.
    return Buffer.concat([iv, cipher.update(text, "utf8"), cipher.final(), cipher.getAuthTag()]);
  }

  private open(bytes: Buffer): { text: string; shouldReEncrypt: boolean } {
    for (const [age, credential] of this.credentials.entries()) {
      try {
        const decipher = createDecipheriv("aes-256-gcm", keyOf(credential), bytes.subarray(0, 12));
        decipher.setAuthTag(bytes.subarray(-16));
        // final() throws when the tag does not match, which moves the loop on to the next
        // credential.
        const text = Buffer.concat([decipher.update(bytes.subarray(12, -16)), decipher.final()]).toString("utf8");
        return { text, shouldReEncrypt: age > 0 };
      } catch {}
    }
    throw new Error("no credential opens this text");
  }
}
