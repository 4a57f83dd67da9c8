/*
 * Checks that a stored pair is used again only while key and certificate fit together, and that
 * one made under a wrong clock still serves TLS.
 */
import { once } from "node:events";
import { writeFileSync } from "node:fs";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { connect, createSecureContext, createServer } from "node:tls";
import { expect, onTestFinished, test, vi } from "vitest";
import { temporaryFolder } from "../test-client";
import { readCertificate } from "./certificate";

test("a certificate that is damaged or has another's key is made anew, and one that holds is kept", () => {
  const folder = temporaryFolder();
  const good = readCertificate(folder);
  expect(readCertificate(folder)).toEqual(good);
  const other = readCertificate(temporaryFolder());
  // The first has broken base64, the second is well formed but carries a foreign key.
  for (const damaged of [
    { ...good, cert: good.cert.replace(/\w{20}/, "x") },
    { ...good, key: other.key },
  ]) {
    writeFileSync(join(folder, "certificate.json"), JSON.stringify(damaged));
    const { key, cert } = readCertificate(folder);
    expect(() => createSecureContext({ key, cert })).not.toThrow();
  }
});

test("whoever has a certificate that was made while the computer's clock was wrong can still connect", async () => {
  onTestFinished(() => void vi.useRealTimers());
  for (const daysOff of [30, -30 * 365]) {
    // Just `Date` is faked, so that sockets and timers run on as usual.
    vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + daysOff * 24 * 60 * 60 * 1000 });
    const { key, cert } = readCertificate(temporaryFolder());
    // The true time must be back before the handshake, which compares the dates with today.
    vi.useRealTimers();
    const server = createServer({ key, cert }).listen(0, "127.0.0.1");
    onTestFinished(() => void server.close());
    await once(server, "listening");
    // The certificate is its own issuer, so it serves as its own authority here.
    const socket = connect({ host: "127.0.0.1", port: (server.address() as AddressInfo).port, ca: cert });
    await once(socket, "secureConnect");
    socket.destroy();
  }
});
