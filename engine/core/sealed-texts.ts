import { createCipheriv, createDecipheriv, hkdfSync, randomBytes } from "node:crypto";

const cipher = "aes-256-gcm";
const sizes = { nonce: 12, tag: 16 };

/**
 * For credentials that the engine has to use again, such as a key that another service wants. In the database they are
 * encrypted; what opens them lies in a file of its own. What is only compared needs no more than `hashOfKey`.
 */
export class SealedTexts {
  private readonly key: Buffer;

  constructor(secret: string) {
    this.key = Buffer.from(hkdfSync("sha256", secret, "", "sealed texts", 32));
  }

  seal(text: string): string {
    const nonce = randomBytes(sizes.nonce);
    const sealing = createCipheriv(cipher, this.key, nonce);
    const content = Buffer.concat([sealing.update(text, "utf8"), sealing.final()]);
    return Buffer.concat([nonce, sealing.getAuthTag(), content]).toString("base64url");
  }

  /** Null for what was changed, or sealed by an engine with another secret. */
  open(sealed: string): string | null {
    const bytes = Buffer.from(sealed, "base64url");
    const tagEnd = sizes.nonce + sizes.tag;
    if (bytes.length < tagEnd) return null;
    const opening = createDecipheriv(cipher, this.key, bytes.subarray(0, sizes.nonce), { authTagLength: sizes.tag });
    opening.setAuthTag(bytes.subarray(sizes.nonce, tagEnd));
    try {
      return Buffer.concat([opening.update(bytes.subarray(tagEnd)), opening.final()]).toString("utf8");
    } catch {
      return null;
    }
  }
}
