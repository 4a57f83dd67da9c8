import { createCipheriv, createDecipheriv, createHash, randomBytes } from "node:crypto";
import { z } from "zod";
import { SecretStoreLockedError } from "./errors";

export const BLOB_VERSION = 2;
export const LEGACY_BLOB_VERSION = 1;
export const DATA_KEY_BYTES = 32;
const PAYLOAD_CIPHER = "aes-256-gcm";
const IV_BYTES = 12;
const TAG_BYTES = 16;

export type SecretMap = Record<string, unknown>;

/** The key that encrypts the map, and the text in which the blob keeps it: wrapped by the operating system's keychain. */
export interface DataKey {
  bytes: Buffer;
  wrapped: string;
}

// Blobs from before there were generations count as the oldest.
const generation = z.int().catch(0);
const envelopeSchema = z.discriminatedUnion("version", [
  z.object({ version: z.literal(LEGACY_BLOB_VERSION), generation, blob: z.string() }),
  z.object({
    version: z.literal(BLOB_VERSION),
    generation,
    wrappedKey: z.string(),
    payload: z.object({
      cipher: z.literal(PAYLOAD_CIPHER),
      iv: z.string(),
      tag: z.string(),
      ciphertext: z.string(),
    }),
  }),
]);

export type Envelope = z.infer<typeof envelopeSchema>;
export type CurrentEnvelope = Extract<Envelope, { version: typeof BLOB_VERSION }>;

/** Decrypts nothing. */
export function readEnvelope(text: string): Envelope {
  try {
    return envelopeSchema.parse(JSON.parse(text));
  } catch {
    throw new SecretStoreLockedError();
  }
}

/** Tells two envelopes of the same generation apart. */
export function envelopeFingerprint(envelope: Envelope): string {
  const content =
    envelope.version === LEGACY_BLOB_VERSION
      ? envelope.blob
      : JSON.stringify({ wrappedKey: envelope.wrappedKey, payload: envelope.payload });
  return createHash("sha256").update(`${envelope.generation}\0${content}`).digest("hex");
}

export function createCurrentEnvelope(mapText: string, generation: number, key: DataKey): CurrentEnvelope {
  const iv = randomBytes(IV_BYTES);
  const cipher = createCipheriv(PAYLOAD_CIPHER, key.bytes, iv, { authTagLength: TAG_BYTES });
  const ciphertext = Buffer.concat([cipher.update(mapText, "utf8"), cipher.final()]);
  return {
    version: BLOB_VERSION,
    generation,
    wrappedKey: key.wrapped,
    payload: {
      cipher: PAYLOAD_CIPHER,
      iv: iv.toString("base64"),
      tag: cipher.getAuthTag().toString("base64"),
      ciphertext: ciphertext.toString("base64"),
    },
  };
}

export function decryptPayload({ payload }: CurrentEnvelope, key: DataKey): string {
  // A shorter tag would be easier to forge; the fixed length refuses it.
  const decipher = createDecipheriv(PAYLOAD_CIPHER, key.bytes, Buffer.from(payload.iv, "base64"), {
    authTagLength: TAG_BYTES,
  });
  decipher.setAuthTag(Buffer.from(payload.tag, "base64"));
  return Buffer.concat([decipher.update(payload.ciphertext, "base64"), decipher.final()]).toString("utf8");
}

/** The map has no prototype, so that every text is a key like any other ("__proto__" too). */
export function parseMap(text: string): SecretMap {
  const parsed: unknown = JSON.parse(text);
  if (typeof parsed !== "object" || parsed === null || Array.isArray(parsed)) throw new SecretStoreLockedError();
  return Object.assign(Object.create(null), parsed);
}
