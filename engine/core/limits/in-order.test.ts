/*
 * Hands made-up requests straight to the server's listener, without a network, and watches how
 * `inOrder` spreads their beginnings over turns of the loop.
 */
import { EventEmitter } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { Socket } from "node:net";
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { inOrder } from "./in-order";

test("of the requests that arrive in one moment only a few begin before others are looked at, and all in the end", async () => {
  const most = 500;
  const begun = vi.fn();
  const server = createServer(inOrder(begun));
  // Each has its own socket, so none waits for another's answer; without a body they all go
  // through the queue that begins ten a turn.
  for (let sent = 0; sent < most; sent++)
    server.emit(
      "request",
      { socket: new Socket(), headers: {} } as IncomingMessage,
      new EventEmitter() as ServerResponse,
    );
  await nextTurn();
  expect(begun.mock.calls.length).toBeLessThan(most / 10);
  await vi.waitFor(() => expect(begun).toHaveBeenCalledTimes(most));
});
