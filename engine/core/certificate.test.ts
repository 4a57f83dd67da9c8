import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { createSecureContext } from "node:tls";
import { expect, test } from "vitest";
import { temporaryFolder } from "../test-client";
import { readCertificate } from "./certificate";

test("a certificate that is damaged or has another's key is made anew, and one that holds is kept", () => {
  const folder = temporaryFolder();
  const good = readCertificate(folder);
  expect(readCertificate(folder)).toEqual(good);
  const other = readCertificate(temporaryFolder());
  for (const damaged of [
    { ...good, cert: good.cert.replace(/\w{20}/, "x") },
    { ...good, key: other.key },
  ]) {
    writeFileSync(join(folder, "certificate.json"), JSON.stringify(damaged));
    const { key, cert } = readCertificate(folder);
    expect(() => createSecureContext({ key, cert })).not.toThrow();
  }
});
