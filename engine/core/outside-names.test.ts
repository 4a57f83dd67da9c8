/*
 * Runs `findOutside` and `callOutside` against a small name server on a local UDP port. The mocked
 * `Resolver` sends its questions there, and the message handler looks up name and kind in
 * `addresses` and builds the reply byte by byte. The server must be bound before the first lookup,
 * since the mock reads its port on construction.
 */
import { createSocket } from "node:dgram";
import type { ResolverOptions } from "node:dns";
import type * as dns from "node:dns/promises";
import { once } from "node:events";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { findOutside } from "./outside-names";
import { callOutside } from "./outside-request";

const server = createSocket("udp4");

vi.mock("node:dns/promises", async (load) => {
  const real = await load<typeof dns>();
  class Resolver extends real.Resolver {
    constructor(options?: ResolverOptions) {
      super(options);
      this.setServers([`127.0.0.1:${server.address().port}`]);
    }
  }
  return { ...real, Resolver };
});

const [v4, v6] = [1, 28];
/**
 * Bytes are sent as the answer, null leaves the question without a reply, and a missing kind gets
 * a reply with no records.
 */
const addresses: { [name: string]: { [kind: number]: number[] | null } } = {
  "both.test": { [v4]: [203, 0, 113, 5], [v6]: [0x20, 1, 0xd, 0xb8, ...Array(11).fill(0), 5] },
  "new.test": { [v6]: [0x20, 1, 0xd, 0xb8, ...Array(11).fill(0), 6] },
  "half-silent.test": { [v4]: [203, 0, 113, 7], [v6]: null },
  "inside.test": { [v4]: [127, 0, 0, 1] },
  "silent.test": { [v4]: null, [v6]: null },
};

beforeAll(async () => {
  server.on("message", (question, { port }) => {
    // The name ends with a zero, then come two bytes of type and two of class: for `both.test` the
    // zero is at 22, so `end` is 27.
    const end = question.indexOf(0, 12) + 5;
    const name = question.toString("latin1", 13, end - 5).replace(/[^\w-]/g, ".");
    const known = addresses[name];
    const address = known?.[question.readUInt16BE(end - 4)];
    if (address === null) return;
    const answer = address
      ? [0xc0, 12, ...question.subarray(end - 4, end), 0, 0, 0, 1, 0, address.length, ...address]
      : [];
    // The low bits of the fourth byte tell a known name (0) from a failing server (2) and an
    // unknown name (3).
    const head = [
      ...question.subarray(0, 2),
      0x81,
      known ? 0x80 : name === "broken.test" ? 0x82 : 0x83,
      0,
      1,
      0,
      address ? 1 : 0,
      0,
      0,
      0,
      0,
    ];
    server.send(Buffer.from([...head, ...question.subarray(12, end), ...answer]), port, "127.0.0.1");
  });
  await once(server.bind(0, "127.0.0.1"), "listening");
});
afterAll(() => void server.close());

test("hosts are found beside many whose name server is silent", async () => {
  const silent = Array.from({ length: 20 }, () => callOutside("http://silent.test/", { method: "GET" }));
  const ended = vi.fn();
  for (const one of silent) one.catch(ended);
  const found = async (name: string) => (await findOutside(name)).map(({ address }) => address);
  expect(await found("both.test")).toEqual(["203.0.113.5", "2001:db8::5"]);
  expect(await found("new.test")).toEqual(["2001:db8::6"]);
  // Takes about a second: the silent kind is cancelled once `otherKindMs` has passed.
  expect(await found("half-silent.test")).toEqual(["203.0.113.7"]);
  const called = (name: string) => callOutside(`http://${name}/`, { method: "GET" });
  await expect(called("inside.test")).rejects.toThrow("Addresses of this machine");
  await expect(called("localhost")).rejects.toThrow("Addresses of this machine");
  await expect(called("unknown.test")).rejects.toThrow("There is no host named unknown.test.");
  await expect(called("broken.test")).rejects.toThrow("No name server says where broken.test is.");
  // All twenty are still waiting, so nothing above had to wait for them.
  expect(ended).not.toHaveBeenCalled();
});
