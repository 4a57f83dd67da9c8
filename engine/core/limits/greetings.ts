import type { Server } from "node:http";
import type { Socket } from "node:net";

/** In bytes. Those of browsers have some 2,000 at most. */
const longestGreeting = 8 * 1024;
/** The head of what comes first: its kind, the version and its length. Then the greeting says what it is, and how long. */
const [headBytes, kindBytes, lengthBytes] = [5, 1, 3];
const isGreeting = 22;

/** Browsers send it in one piece. Thousands of pieces would take as long to put together as thousands of greetings. */
function isShort(first: Buffer): boolean {
  const begins = kindBytes + lengthBytes;
  if (first.length < headBytes + begins || first[0] !== isGreeting) return false;
  const length = first.readUIntBE(headBytes + kindBytes, lengthBytes);
  return length <= longestGreeting && first.readUInt16BE(headBytes - 2) >= begins + length;
}

/**
 * An encrypted connection begins with what the client can do. Of thousands of things that it names there Node makes a list
 * that takes a megabyte, before anybody is asked: whoever greets so is sent away.
 */
export function refuseLongGreetings(server: Server): void {
  const encrypt = server.listeners("connection");
  server.removeAllListeners("connection");
  server.on("connection", (socket: Socket) => {
    const look = () => {
      const first: Buffer | null = socket.read();
      if (!first) return;
      socket.off("readable", look);
      if (!isShort(first)) return void socket.destroy();
      socket.unshift(first);
      for (const listener of encrypt) listener.call(server, socket);
    };
    socket.on("readable", look);
    // Nobody else listens to it yet: an early end would else be the engine's.
    socket.on("error", () => socket.destroy());
  });
}
