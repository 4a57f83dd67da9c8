import { once } from "node:events";
import { expect, onTestFinished, test, vi } from "vitest";
import { WebSocket } from "ws";
import { createApp, listen } from "./server";
import { Sockets } from "./sockets";

test("a socket whose client asks for signs of life stays, though its own wait behind all that was missed", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  const sockets = new Sockets();
  sockets.add({ path: /^\/line$/, admit: () => () => undefined });
  const app = createApp();
  await app.ready();
  const { port, close } = await listen(app, sockets.upgrade, 0);
  onTestFinished(async () => {
    sockets.close();
    await close();
  });
  const open = async () => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}/line`, { autoPong: false });
    await once(socket, "open");
    return socket;
  };
  const [slow, gone] = [await open(), await open()];
  const ended = once(gone, "close");
  for (let minutes = 0; minutes < 4; minutes += 0.5) {
    vi.advanceTimersByTime(30_000);
    slow.ping();
    await once(slow, "pong");
  }
  await ended;
  expect(slow.readyState).toBe(WebSocket.OPEN);
});
