/*
 * Sends raw bytes over local connections to an HTTP server that reads them through readInPieces,
 * and looks at what arrives. serve starts such a server for one test and gives back send, which
 * opens a new client socket and writes at once. Sockets and server end with the test.
 */
import { once } from "node:events";
import { createServer, type RequestListener } from "node:http";
import { type AddressInfo, connect } from "node:net";
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, it, onTestFinished, vi } from "vitest";
import { readInPieces } from "./in-pieces";

async function serve(answer: RequestListener) {
  const server = createServer(answer);
  // Has to come after createServer, whose own connection listener puts the parser on the socket:
  // readInPieces takes that data listener over, and does nothing when there is none.
  readInPieces(server, "connection");
  await once(server.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void server.close().closeAllConnections());
  const send = (text: string) => {
    const socket = connect((server.address() as AddressInfo).port, "127.0.0.1").on("error", () => undefined);
    onTestFinished(() => void socket.destroy());
    socket.write(text);
    return socket;
  };
  return { server, send };
}

it("what comes after the words that ended a connection is not looked at", async () => {
  const answer = vi.fn<RequestListener>((request) => void request.socket.destroy());
  const { send } = await serve(answer);
  await once(send("GET / HTTP/1.1\r\nHost: a\r\n\r\n".repeat(2000)), "close");
  // A request is 27 bytes, so the first piece of 2048 holds at most 75 whole ones. These may still
  // be parsed after the socket was destroyed, later pieces are not.
  expect(answer.mock.calls.length).toBeLessThan(100);
});

it("what takes long to read is read between other things, and arrives as it was sent", async () => {
  let now = 0;
  // Each look at the clock is a millisecond later, more than the 0.3 a read may last. So a read
  // stops after one piece, with at most some 341 letters of six bytes each.
  const clock = vi.spyOn(performance, "now").mockImplementation(() => now++);
  onTestFinished(() => clock.mockRestore());
  const came: number[] = [];
  const { send } = await serve(async (request, response) => {
    await nextTurn();
    came.push(request.readableLength);
    let text = "";
    for await (const part of request) text += part;
    response.end(text);
  });
  const letters = Array.from({ length: 9000 }, (_, at) => String(at % 10));
  const head = "POST / HTTP/1.1\r\nHost: a\r\nConnection: close\r\nTransfer-Encoding: chunked\r\n\r\n";
  const socket = send(`${head}${letters.map((letter) => `1\r\n${letter}\r\n`).join("")}0\r\n\r\n`);
  let answer = "";
  socket.on("data", (data) => (answer += data));
  await once(socket, "close");
  expect(answer).toContain(letters.join(""));
  expect(came[0]).toBeLessThan(letters.length / 2);
});

it("what is sent right behind an upgrade reaches the socket in order", async () => {
  const { server, send } = await serve(() => undefined);
  // Nearly 24,000 letters, far more than one piece: what came with the request and what was put
  // back have to join in order.
  const text = Array.from({ length: 5000 }, (_, at) => at).join(" ");
  let heard = "";
  server.on("upgrade", (_, socket, head) => {
    heard += head;
    socket.on("data", (data: Buffer) => (heard += data));
  });
  send(`GET / HTTP/1.1\r\nHost: a\r\nConnection: Upgrade\r\nUpgrade: word\r\n\r\n${text}`);
  await vi.waitFor(() => expect(heard).toBe(text));
});

it("whoever sends letter by letter while nobody reads is sent away", async () => {
  const { server, send } = await serve(() => undefined);
  const socket = send("GET / HTTP/1.1\r\nHost: a\r\n\r\n");
  const [request] = await once(server, "request");
  request.socket.pause();
  for (let sent = 0; sent < 1000; sent++) {
    socket.write("a");
    // Without a turn in between, many letters could go out together and arrive as one part.
    await nextTurn();
  }
  await vi.waitFor(() => expect(socket.destroyed).toBe(true));
});
