import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test } from "vitest";
import { WebSocket } from "ws";
import { readInTurns } from "./read-in-turns";

test("of the long messages that come on hundreds of sockets in one moment only some are read before others have their turn, and all in the end", async () => {
  const longest = 1024 * 1024;
  const sockets = Array.from({ length: 200 }, () => {
    const socket = { isPaused: false, pause: () => (socket.isPaused = true), resume: () => (socket.isPaused = false) };
    return Object.setPrototypeOf(socket, WebSocket.prototype);
  });
  const read = () => sockets.filter(({ isPaused }) => !isPaused).length;
  for (const socket of sockets) readInTurns(socket, longest);
  expect(read()).toBeLessThan(5);
  await nextTurn();
  expect(read()).toBeLessThan(20);
  for (let turn = 0; turn < sockets.length; turn++) await nextTurn();
  expect(read()).toBe(sockets.length);
});
