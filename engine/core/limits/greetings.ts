import type { Server } from "node:http";
import type { Socket } from "node:net";

/** In bytes. Those of browsers have some 2,000 at most. */
const longestGreeting = 8 * 1024;
/** Where a greeting says how long it is. */
const [lengthAt, lengthBytes] = [6, 3];

const isShort = (first: Buffer): boolean =>
  first.length >= lengthAt + lengthBytes && first.readUIntBE(lengthAt, lengthBytes) <= longestGreeting;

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
