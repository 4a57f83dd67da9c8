import { createHash, generateKeyPairSync, randomBytes, sign } from "node:crypto";
import { existsSync } from "node:fs";
import { join } from "node:path";
import { z } from "zod";
import { canServe } from "./can-serve";
import { readKept, writePrivateFile } from "./secrets";

const pair = z.object({ key: z.string(), cert: z.string() });
export type Certificate = z.infer<typeof pair>;

/**
 * All the time that a certificate's short form of dates can name after 1970. It is known by its key, and a computer's clock
 * may be wrong when it is made as well as later.
 */
const holds = { from: Date.UTC(1970, 0, 1), to: Date.UTC(2049, 11, 31) };

/** The certificate for https on this machine, made at the first start. */
export function readCertificate(folder: string): Certificate {
  const file = join(folder, "certificate.json");
  if (existsSync(file)) {
    const kept = readKept(file, pair);
    if (kept && canServe(kept)) return kept;
  }
  const made = makeCertificate();
  writePrivateFile(file, made);
  return made;
}

/** One value of ASN.1 in its binary form: tag, length, content. */
function der(tag: number, ...parts: Buffer[]): Buffer {
  const content = Buffer.concat(parts);
  const size = content.length;
  const length = size < 0x80 ? [size] : size < 0x100 ? [0x81, size] : [0x82, size >> 8, size & 0xff];
  return Buffer.concat([Buffer.from([tag, ...length]), content]);
}
const sequence = (...parts: Buffer[]) => der(0x30, ...parts);
const bits = (content: Buffer) => der(0x03, Buffer.from([0]), content);
const id = (hex: string) => der(0x06, Buffer.from(hex, "hex"));
const time = (at: number) => der(0x17, Buffer.from(`${new Date(at).toISOString().replace(/\D/g, "").slice(2, 14)}Z`));

/** A certificate for "localhost" and 127.0.0.1 that is its own issuer, for a key on the curve P-256. */
function makeCertificate(): Certificate {
  const { publicKey, privateKey } = generateKeyPairSync("ec", { namedCurve: "P-256" });
  const key = publicKey.export({ type: "spki", format: "der" });
  const ecdsaWithSha256 = sequence(id("2a8648ce3d040302"));
  const name = sequence(der(0x31, sequence(id("550403"), der(0x0c, Buffer.from("Tamberlyn local engine")))));
  const extension = (oid: string, ...value: Buffer[]) => sequence(id(oid), der(0x04, ...value));
  const content = sequence(
    der(0xa0, der(0x02, Buffer.from([2]))),
    der(0x02, Buffer.concat([Buffer.from([1]), randomBytes(15)])),
    ecdsaWithSha256,
    name,
    sequence(time(holds.from), time(holds.to)),
    name,
    key,
    der(
      0xa3,
      sequence(
        extension("551d13", sequence(der(0x01, Buffer.from([0xff])))),
        extension("551d0e", der(0x04, createHash("sha1").update(key).digest())),
        extension("551d11", sequence(der(0x82, Buffer.from("localhost")), der(0x87, Buffer.from([127, 0, 0, 1])))),
      ),
    ),
  );
  const cert = sequence(content, ecdsaWithSha256, bits(sign("sha256", content, privateKey)));
  const lines = cert.toString("base64").match(/.{1,64}/g) ?? [];
  return {
    key: privateKey.export({ type: "pkcs8", format: "pem" }).toString(),
    cert: `-----BEGIN CERTIFICATE-----\n${lines.join("\n")}\n-----END CERTIFICATE-----\n`,
  };
}
