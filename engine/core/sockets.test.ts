/*
 * Connects real `ws` clients to a listening app and waits for the pong to each ping they send,
 * which shows that the server has read all they sent before it.
 */
import { once } from "node:events";
import { expect, onTestFinished, test, vi } from "vitest";
import { WebSocket } from "ws";
import { createApp, listen } from "./server";
import { Sockets } from "./sockets";

async function openSockets(sockets: Sockets) {
  sockets.add({ path: /^\/line$/, admit: () => () => undefined });
  const app = createApp();
  await app.ready();
  const { port, close } = await listen(app, sockets.upgrade, 0);
  onTestFinished(async () => {
    sockets.close();
    await close();
  });
  return async () => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}/line`, { autoPong: false });
    await once(socket, "open");
    return socket;
  };
}

test("a socket whose client asks for signs of life stays, though its own wait behind all that was missed", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  const open = await openSockets(new Sockets());
  const [slow, gone] = [await open(), await open()];
  const ended = once(gone, "close");
  // Beats fall every 45 seconds. At the first, both sockets have the bytes of their upgrade
  // request to show; at the second, after 90, `gone` has sent nothing more and is ended.
  for (let minutes = 0; minutes < 4; minutes += 0.5) {
    vi.advanceTimersByTime(30_000);
    slow.ping();
    await once(slow, "pong");
  }
  await ended;
  expect(slow.readyState).toBe(WebSocket.OPEN);
});

test("messages that are begun and never end fill no more than their room, and whole ones take none", async () => {
  const open = await openSockets(new Sockets(1_000_000));
  const [busy, behind, last] = [await open(), await open(), await open()];
  const ended = once(behind, "close");
  for (let sent = 0; sent < 5; sent++) busy.send("a".repeat(300_000));
  busy.ping();
  await once(busy, "pong");
  behind.send("a".repeat(700_000), { fin: false });
  behind.ping();
  await once(behind, "pong");
  // Now 1,400,000 bytes are unfinished where 1,000,000 may be, and `behind`, which began first,
  // has to go. The 1,500,000 of `busy` were given back message by message.
  last.send("a".repeat(700_000), { fin: false });
  await ended;
  expect([busy.readyState, last.readyState]).toEqual([WebSocket.OPEN, WebSocket.OPEN]);
});
