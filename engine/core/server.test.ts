/*
 * Drives the engine's server with injected requests, `fetch` and bare sockets, and looks at what
 * comes back, which connections end and in what order things happen. Cases about routes, hooks and
 * memory use the app alone, through `inject` or `app.listen`; those about the connections
 * themselves go through `listen`, which hands requests straight to `app.routing`, so `app.ready()`
 * has to come before the first request. Where age decides who is ended, a case waits until the
 * server has one request before it opens the next socket. `mostSilent`, `mostKept` and the line of
 * strangers belong to the whole process, so changed limits are put back.
 */
import { once } from "node:events";
import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { connect, Socket } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Readable } from "node:stream";
import { setImmediate as nextTurn, setTimeout as sleep } from "node:timers/promises";
import { connect as secureConnect } from "node:tls";
import { gunzipSync } from "node:zlib";
import type { FastifyRequest } from "fastify";
import { expect, it, onTestFinished, vi } from "vitest";
import { readCertificate } from "./certificate";
import { openEventStream } from "./event-stream";
import { mostKept, mostSilent } from "./limits/silent-connections";
import { createApp, largestBody, listen, turnOfStranger } from "./server";

/**
 * About 100,000 characters as JSON, far over the 16,384 from which an answer is compressed, while
 * two rows stay under a hundred.
 */
const rows = Array.from({ length: 2000 }, (_, number) => ({
  id: `user-${number}`,
  name: `Zoë ${number}`,
  role: "guest",
}));

it.each([
  ["a long answer", "/long", "gzip, deflate", true],
  ["a long answer to a caller that takes none", "/long", undefined, false],
  ["a long answer to a caller that refuses it", "/long", "gzip;q=0, identity", false],
  ["a short answer", "/short", "gzip, deflate", false],
])("compresses %s or leaves it as it is", async (_, url, accepted, isCompressed) => {
  const app = createApp();
  app.get("/long", () => rows);
  app.get("/short", () => rows.slice(0, 2));
  const answer = await app.inject({ url, headers: accepted ? { "accept-encoding": accepted } : {} });
  expect(answer.headers["content-encoding"]).toBe(isCompressed ? "gzip" : undefined);
  // The header counts bytes, not letters: `ë` takes two, so a count of letters would be 2000 short
  // for the long list when it goes out as it is.
  expect(answer.headers["content-length"]).toBe(String(answer.rawPayload.length));
  const text = isCompressed ? gunzipSync(answer.rawPayload) : answer.rawPayload;
  expect(JSON.parse(text.toString())).toEqual(url === "/long" ? rows : rows.slice(0, 2));
  if (isCompressed) expect(answer.rawPayload.length).toBeLessThan(JSON.stringify(rows).length / 4);
});

it("half of a letter pair is no letter", async () => {
  const app = createApp();
  app.post("/said", { bodyLimit: largestBody.ofMember }, ({ body }) => body);
  // An escape takes four digits, so the first one is `d83c` followed by the letter b: half a pair,
  // which becomes the replacement character. The second is followed by its other half, and both
  // together stay one letter.
  const payload = '{"text":"a\\ud83cb \\ud83c\\udf31"}';
  expect((await app.inject({ method: "POST", url: "/said", payload })).json()).toEqual({ text: "a\ufffdb 🌱" });
});

// The error handler takes the framework's `close` away only if the route has a member's limit and
// the whole body has come. A lone `{` has come whole; of the third body, one byte over the limit,
// the rest is still under way when its length is refused.
it.each([
  ["a member who is refused for what stands in a body keeps the connection", largestBody.ofMember, "{", null],
  ["a stranger who is refused for it loses the connection", largestBody.ofStranger, "{", "close"],
  [
    "whoever may still be sending loses the connection",
    largestBody.ofMember,
    " ".repeat(largestBody.ofMember + 1),
    "close",
  ],
])("%s", async (_, bodyLimit, body, connection) => {
  const app = createApp();
  app.post("/said", { bodyLimit }, () => ({}));
  const address = await app.listen({ port: 0, host: "127.0.0.1" });
  onTestFinished(() => void app.close());
  const answer = await fetch(`${address}/said`, { method: "POST", body });
  expect(answer.ok).toBe(false);
  expect(answer.headers.get("connection")).toBe(connection);
});

it("a connection that is kept alive gathers nothing with each of its answers", async () => {
  const app = createApp();
  app.get("/short", () => rows.slice(0, 2));
  const connections: Socket[] = [];
  app.server.on("connection", (socket) => connections.push(socket));
  const address = await app.listen({ port: 0, host: "127.0.0.1" });
  onTestFinished(() => void app.close());
  const socket = connect(Number(new URL(address).port), "127.0.0.1");
  onTestFinished(() => void socket.destroy());
  const listeners = new Set();
  for (let asked = 0; asked < 3; asked++) {
    socket.write("GET /short HTTP/1.1\r\nHost: a\r\n\r\n");
    await once(socket, "data");
    // Counted at the server's end, where `answers.hold` gets the same socket for each answer. A
    // listener left behind each time would give three different counts.
    listeners.add(connections[0]?.listenerCount("close"));
  }
  expect(listeners.size).toBe(1);
});

const file = Buffer.alloc(30_000_000);
// Both limits have room for two answers and not for three. Buffers count in full: 60,000,000 are
// allowed and a third makes 90,000,000. A stream made from an array is in object mode and counts
// as 2 MiB whatever it carries: two make 4,194,304, three 6,291,456, over the 5,000,000.
it.each([
  ["answers", 2 * file.length, () => file],
  ["answers in pieces", 5_000_000, () => Readable.from([file])],
])("ends the connection that is longest behind when %s that nobody reads fill the memory", async (_, most, answer) => {
  const app = createApp({ answers: most, bodies: 0 });
  app.get("/file", answer);
  const connections: Socket[] = [];
  app.server.on("connection", (socket) => connections.push(socket));
  const address = await app.listen({ port: 0, host: "127.0.0.1" });
  const readNothing = async () => {
    // Listened for before the socket connects, so that the event can't be missed. As each call
    // waits for it, the first idle connection is surely the older one.
    const begun = new Promise((resolve) => app.server.once("request", resolve));
    // Paused, so the answer backs up at the server once the system's buffers are full.
    const socket = connect(Number(new URL(address).port), "127.0.0.1").pause();
    socket.write("GET /file HTTP/1.1\r\nHost: a\r\n\r\n");
    await begun;
    return socket;
  };
  const read = async () => (await (await fetch(`${address}/file`)).arrayBuffer()).byteLength;
  const idle = [await readNothing(), await readNothing()];
  onTestFinished(() => {
    for (const socket of idle) socket.destroy();
    app.server.closeAllConnections();
    return app.close();
  });
  expect(await read()).toBe(file.length);
  // In the order in which they came: the two idle ones, then that of `fetch`, whose answer went
  // over the limit. Ending the first is enough, as 60,000,000 bytes fit again.
  await vi.waitFor(() => expect(connections.map(({ destroyed }) => destroyed)).toEqual([true, false, false]));
  // What was read leaves its room again.
  for (let times = 0; times < 3; times++) expect(await read()).toBe(file.length);
  // If a finished answer still counted, the three further reads would go over the limit, and this
  // connection would be the next to end.
  expect(connections[1]?.destroyed).toBe(false);
});

it("ends the connection that is longest behind when bodies that never end fill the memory", async () => {
  const app = createApp({ answers: 100_000, bodies: 100_000 });
  app.post("/word", () => ({ word: "quince" }));
  const address = await app.listen({ port: 0, host: "127.0.0.1" });
  const begin = async () => {
    const begun = new Promise((resolve) => app.server.once("request", resolve));
    const socket = connect(Number(new URL(address).port), "127.0.0.1").on("error", () => undefined);
    // Announces 40,000 bytes and sends one. The announced length is what counts: two such bodies
    // take 80,000 of the 100,000, though hardly anything has arrived.
    socket.write("POST /word HTTP/1.1\r\nHost: a\r\nContent-Length: 40000\r\n\r\n{");
    await begun;
    return socket;
  };
  const begun = [await begin(), await begin()];
  onTestFinished(() => {
    for (const socket of begun) socket.destroy();
    return app.close();
  });
  const ended = new Promise((resolve) => begun[0]?.once("close", resolve));
  const body = `"${"a".repeat(30_000)}"`;
  // The first of these brings 30,002 bytes more, 110,002 in all, so the oldest connection has to
  // go and 70,002 remain. The other four fit only because each body gives its room back when it is
  // dealt with.
  for (let times = 0; times < 5; times++)
    expect((await fetch(`${address}/word`, { method: "POST", body })).status).toBe(200);
  await ended;
  expect(begun[1]?.destroyed).toBe(false);
});

it("a stream whose reader left before it began is closed from the start", async () => {
  const app = createApp();
  const closed = new Promise<void>((resolve) => {
    app.get("/events", async (_, reply) => {
      await once(reply.raw, "close");
      // The `close` event is over by now and won't come again, so a stream that merely listened
      // for it would never call `resolve`, and the test would run out of time.
      openEventStream(reply).onClose(resolve);
      return reply;
    });
  });
  const address = await app.listen({ port: 0, host: "127.0.0.1" });
  onTestFinished(() => void app.close());
  const begun = once(app.server, "request");
  const socket = connect(Number(new URL(address).port), "127.0.0.1");
  socket.write("GET /events HTTP/1.1\r\nHost: a\r\n\r\n");
  await begun;
  socket.destroy();
  await closed;
});

it("of many streams that nobody reads, those that are longest behind end", async () => {
  const app = createApp();
  const word = "a".repeat(7_000_000);
  app.get("/events", async (_, reply) => {
    openEventStream(reply).send({ word });
    return reply;
  });
  const address = await app.listen({ port: 0, host: "127.0.0.1" });
  onTestFinished(() => void app.close());
  const open = async () => {
    const begun = once(app.server, "request");
    const socket = connect(Number(new URL(address).port), "127.0.0.1").on("error", () => undefined);
    onTestFinished(() => void socket.destroy());
    socket.write("GET /events HTTP/1.1\r\nHost: a\r\n\r\n");
    // The server's end of the connection, so `destroyed` tells what the server did. The client's
    // end has no `data` listener and stops reading when its buffer is full.
    const [{ socket: held }] = await begun;
    return held as Socket;
  };
  const idle: Socket[] = [];
  // Up to 25 streams with 7,000,000 letters each, 175 million together. They open one after
  // another, so the first is the longest behind and the last has to survive.
  while (idle.length < 25) idle.push(await open());
  await vi.waitFor(() => expect(idle[0]?.destroyed).toBe(true));
  expect(idle.at(-1)?.destroyed).toBe(false);
});

it("has the next request of a connection when the last one is answered, and reads no further until then", async () => {
  const app = createApp();
  const begun: (() => void)[] = [];
  const connections: Socket[] = [];
  app.get("/slow", ({ raw }) => {
    connections.push(raw.socket);
    // Stays unanswered until the test calls the function kept in `begun`, whose length therefore
    // tells how many requests have reached the route.
    return new Promise((resolve) => {
      begun.push(() => resolve({}));
    });
  });
  await app.ready();
  const { port, close } = await listen(app, () => undefined, 0);
  onTestFinished(close);
  const send = (count: number, header = "") => {
    const socket = connect(port, "127.0.0.1").on("error", () => undefined);
    onTestFinished(() => void socket.destroy());
    socket.write(`GET /slow HTTP/1.1\r\nHost: a\r\n${header}\r\n`.repeat(count));
    return socket;
  };
  const patient = send(3);
  for (let answered = 1; answered <= 3; answered++) {
    // Three requests went out in one write, yet exactly one more may have begun in each round: the
    // second shows up only after the first was answered.
    await vi.waitFor(() => expect(begun).toHaveLength(answered));
    begun.at(-1)?.();
    await once(patient, "data");
  }
  // Thousands of small ones fit into what is read at once, so those of many connections have a limit together.
  for (const header of ["", "Expect: 100-continue\r\n", "Expect: more\r\n"]) {
    // Each connection sends 100,000 requests in one go, 3.1 million bytes even without a further
    // header. The two `Expect` headers reach the server by events of their own, `checkContinue`
    // and `checkExpectation`, which have to keep the same order.
    const flooding = Array.from({ length: 3 }, () => send(100_000, header));
    await Promise.race(flooding.map((socket) => new Promise((resolve) => socket.once("close", resolve))));
  }
  // Three from the patient connection, and at most one from each of the nine flooding ones, as
  // none of theirs is ever answered.
  expect(begun.length).toBeLessThanOrEqual(12);
  // Far less than the 3.1 million bytes sent: the server has to stop reading, not just put off the
  // requests it has read.
  for (const { bytesRead } of connections) expect(bytesRead).toBeLessThan(500_000);
});

it.each(["http", "https"])(
  "connections on which nothing comes end for newer ones, those at work stay (%s)",
  async (scheme) => {
    // A copy, as the limits are changed in the shared object itself and later cases need the usual
    // ones.
    const usually = { ...mostSilent };
    mostSilent.connections = 20;
    onTestFinished(() => void Object.assign(mostSilent, usually));
    const app = createApp();
    const answers: (() => void)[] = [];
    const begun = vi.fn(async () => undefined);
    app.addHook("onRequest", begun);
    app.get("/slow", () => new Promise((resolve) => answers.push(() => resolve("quince"))));
    app.post("/anybody", () => "quince");
    // With a member's limit `lengthOfOthers` gives 0 and `waitForBody` isn't called, so a
    // half-sent body counts as work here. On `/anybody`, which has the stranger's limit, the same
    // half counts as silence.
    app.post("/member", { bodyLimit: largestBody.ofMember }, () => "quince");
    await app.ready();
    const folder = mkdtempSync(join(tmpdir(), "server-"));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const certificate = scheme === "https" ? readCertificate(folder) : undefined;
    const { port, close } = await listen(app, null, 0, certificate);
    onTestFinished(close);
    const open = () => {
      const socket = connect(port, "127.0.0.1").on("error", () => undefined);
      onTestFinished(() => void socket.destroy());
      return socket;
    };
    const write = (text: string) => {
      const socket = scheme === "https" ? secureConnect({ socket: open(), rejectUnauthorized: false }) : open();
      socket.on("error", () => undefined).write(text);
      return socket;
    };
    const request = (line: string, headers = "") => `${line} HTTP/1.1\r\nHost: a\r\n${headers}\r\n`;
    const half = "Content-Length: 2\r\n";
    const asking = write(request("GET /slow"));
    const sending = write(`${request("POST /member", half)}1`);
    // Three kinds of silence: nothing sent at all, half a body from a stranger, and half a body
    // for a path that doesn't exist.
    const silent = [open(), write(`${request("POST /anybody", half)}1`), write(`${request("POST /no", half)}1`)];
    // Four of the five connections sent the head of a request. Only when all four were seen does
    // the server know which of them are at work, so the newcomers have to wait until then.
    await vi.waitFor(() => expect(begun).toHaveBeenCalledTimes(4));
    // Set up before the newcomers arrive, as the first may end while they are still being opened.
    // `resume` lets each socket read to its end, without which `close` might not come.
    const ended = Promise.all(silent.map((socket) => once(socket.resume(), "close")));
    for (let count = 0; count < mostSilent.connections; count++) open();
    await ended;
    answers[0]?.();
    // Completes the body to `12`, which is valid JSON, so the member's request can still be
    // answered after the crowd has come.
    sending.write("2");
    for (const socket of [asking, sending]) expect(String(await once(socket, "data"))).toContain("200 OK");
  },
);

it("connections on which something was asked once end for newer ones, too", async () => {
  const usually = { ...mostKept };
  mostKept.connections = 10;
  onTestFinished(() => void Object.assign(mostKept, usually));
  const app = createApp();
  app.get("/hello", () => "quince");
  await app.ready();
  const { port, close } = await listen(app, null, 0);
  onTestFinished(close);
  const ask = async () => {
    const socket = connect(port, "127.0.0.1").on("error", () => undefined);
    onTestFinished(() => void socket.destroy());
    socket.write("GET /hello HTTP/1.1\r\nHost: a\r\n\r\n");
    await once(socket, "data");
    // What never becomes a request is none.
    socket.write("G");
    return socket;
  };
  const first = await ask();
  const ended = once(first, "close");
  // Ten more on top of the first make eleven, one over the limit, so the oldest has to end.
  for (let count = 0; count < mostKept.connections; count++) await ask();
  await ended;
});

it("bodies of one person that arrive together become letters and values one by one", async () => {
  const app = createApp();
  app.post("/member", { bodyLimit: largestBody.ofMember }, () => "quince");
  await app.ready();
  let turn = 0;
  // Counts the turns of the event loop, so that two bodies read in the same turn can be told from
  // two read in different ones.
  let next = setImmediate(function tick() {
    turn++;
    next = setImmediate(tick);
  });
  // Reads `next` only when the test is over, and so clears the newest immediate; an older one
  // would leave the ticking alive.
  onTestFinished(() => clearImmediate(next));
  // 50,011 bytes: more than `longText`, so the body waits in line, and less than `veryLongText`,
  // so the line goes by the `Authorization` header, which is the same for all five.
  const payload = JSON.stringify({ text: "a".repeat(50_000) });
  const readIn: number[] = [];
  const asText = Buffer.prototype.toString;
  // `String(body)` in the parser ends up here. The length picks out these bodies among all other
  // buffers, and equals the bytes because every letter is a plain one.
  const read = vi.spyOn(Buffer.prototype, "toString").mockImplementation(function (this: Buffer, ...how) {
    if (this.length === payload.length) readIn.push(turn);
    return asText.apply(this, how);
  });
  onTestFinished(() => read.mockRestore());
  const send = () => app.inject({ method: "POST", url: "/member", headers: { authorization: "Bearer bo" }, payload });
  await Promise.all(Array.from({ length: 5 }, send));
  expect(readIn).toHaveLength(5);
  expect(new Set(readIn).size).toBe(5);
});

it("what a crowd says right before it leaves is heard", async () => {
  const app = createApp();
  const heard = vi.fn(() => "quince");
  app.post("/said", heard);
  await app.ready();
  const folder = mkdtempSync(join(tmpdir(), "server-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const { port, close } = await listen(app, null, 0, readCertificate(folder));
  onTestFinished(close);
  const enter = async () => {
    const socket = secureConnect({ port, host: "127.0.0.1", rejectUnauthorized: false });
    await once(socket, "secureConnect");
    return socket;
  };
  // To read what it names would take the engine's time and a megabyte of its memory.
  const ALPNProtocols = Array.from({ length: 3000 }, () => "tls");
  // Each name takes four bytes with its length, so the greeting has more than 12,000. The server
  // has to hang up on it, which arrives here as an error.
  const endless = secureConnect({ port, host: "127.0.0.1", rejectUnauthorized: false, ALPNProtocols });
  await once(endless, "error");
  // Nor are thousands of pieces put together: this one holds the first four letters of a thousand.
  const pieces = connect(port, "127.0.0.1").on("error", () => undefined);
  onTestFinished(() => void pieces.destroy());
  // `0004` is the length of this piece, and `0003e8`, which is 1000, that of the greeting it
  // begins.
  pieces.write(Buffer.from("1603010004010003e8", "hex"));
  pieces.resume();
  await vi.waitFor(() => expect(pieces.closed).toBe(true), 10_000);
  const crowd = await Promise.all(Array.from({ length: 40 }, enter));
  // `end` sends the request and closes this side in one go, so the server learns of the leaving
  // together with the last bytes. Only the handler's calls are counted, as nobody stays for the
  // answers.
  for (const socket of crowd) socket.end("POST /said HTTP/1.1\r\nHost: a\r\nContent-Length: 2\r\n\r\n{}");
  await vi.waitFor(() => expect(heard).toHaveBeenCalledTimes(crowd.length));
});

it.runIf(process.platform === "linux").each(["http", "https"])(
  "a connection whose other end is gone at once takes no place (%s)",
  async (scheme) => {
    const app = createApp();
    await app.ready();
    const folder = mkdtempSync(join(tmpdir(), "server-"));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const { port, close } = await listen(app, null, 0, scheme === "https" ? readCertificate(folder) : undefined);
    onTestFinished(close);
    const openFiles = () => readdirSync("/proc/self/fd").length;
    const before = openFiles();
    // Too short for a greeting, so over https the connection is cut off before its encryption
    // stands, when only the `door` knows of it.
    const beginningOfHello = Buffer.from("16030100", "hex");
    for (let count = 0; count < 100; count++) {
      const socket = connect(port, "127.0.0.1");
      await once(socket, "connect");
      socket.write(beginningOfHello);
      socket.resetAndDestroy();
    }
    // Both ends live in this process and count here. The 50 leave room for files opened meanwhile,
    // while a hundred places never given back would go over it.
    await vi.waitFor(() => expect(openFiles()).toBeLessThan(before + 50));
  },
);

it.each(["http", "https"])("ends at once, also while somebody connects over %s", async (protocol) => {
  const folder = mkdtempSync(join(tmpdir(), "certificate-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const certificate = protocol === "https" ? readCertificate(folder) : undefined;
  for (let turns = 0; turns < 8; turns++) {
    const { port, close } = await listen(createApp(), null, 0, certificate);
    const socket = connect(port, "127.0.0.1").on("error", () => undefined);
    onTestFinished(() => void socket.destroy());
    await once(socket, "connect");
    // From none to seven turns of the event loop, so that `close` meets the new connection at a
    // different stage each time. Over https its greeting never comes, and `close` must not wait
    // for one.
    for (let turn = 0; turn < turns; turn++) await nextTurn();
    expect(await Promise.race([close(), sleep(1000, "late")])).toBeUndefined();
  }
});
it("whoever hangs up while strangers wait in line leaves at once, with all that came of the request", async () => {
  const sockets = Array.from({ length: 200 }, () => new Socket());
  let answered = 0;
  // Each call runs up to its first wait at once, so all 200 stand in line before the last one is
  // destroyed. The made-up request has just the socket, which is all that `turnIn` reads.
  const turns = sockets.map(async (socket) => {
    await turnOfStranger({ raw: { socket } } as unknown as FastifyRequest);
    answered++;
  });
  const last = sockets.at(-1) as Socket;
  last.destroy();
  await turns.at(-1);
  // It was cut off before.
  await turnOfStranger({ raw: { socket: last } } as unknown as FastifyRequest);
  // Had the last one waited for its turn, the 199 before it would have been counted first.
  expect(answered).toBeLessThan(100);
  // The line is shared by the process, so the others get their turns before the test ends.
  await Promise.all(turns);
});
