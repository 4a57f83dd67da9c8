/*
 * Sends real requests through a door on a free local port and notes, as the server answers each,
 * how many connections the door had taken in by then.
 */
import { createServer } from "node:http";
import { connect } from "node:net";
import { expect, onTestFinished, test, vi } from "vitest";
import { doorOf } from "./door";

test("a crowd is in before the server hears the first of them, and each of them is heard", async () => {
  const crowd = 100;
  const came = vi.fn();
  const cameBefore: number[] = [];
  const server = createServer((_, response) => {
    cameBefore.push(came.mock.calls.length);
    response.end();
  });
  // The server itself never listens: the door hands it each socket as a "connection" event.
  const door = doorOf(server).on("connection", came);
  await new Promise<void>((resolve) => door.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void door.close());
  const address = door.address();
  const port = typeof address === "object" && address ? address.port : 0;
  for (let count = 0; count < crowd; count++) {
    const socket = connect(port, "127.0.0.1");
    onTestFinished(() => void socket.destroy());
    socket.write("GET / HTTP/1.1\r\nHost: a\r\n\r\n");
  }
  await vi.waitFor(() => expect(cameBefore).toHaveLength(crowd));
  // Had the server heard the first before the last was in, this would be less than 100.
  expect(cameBefore[0]).toBe(crowd);
});
