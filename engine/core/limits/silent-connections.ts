import type { Server } from "node:http";
import type { Socket } from "node:net";

const most = 1000;

/**
 * A program may have so many files open, and each connection is one. Whoever opens thousands and asks for nothing would
 * keep everybody else out: of these, the oldest end.
 */
export function endSilentConnections(server: Server): void {
  /** By their port at the other end, as an encrypted connection has two sockets here. */
  const silent = new Map<number | undefined, Socket>();
  server.on("connection", (socket: Socket) => {
    const { remotePort } = socket;
    silent.set(remotePort, socket);
    socket.once("close", () => silent.get(remotePort) === socket && silent.delete(remotePort));
    if (silent.size <= most) return;
    const [oldest] = silent.values();
    oldest?.destroy();
  });
  const hasAsked = ({ socket }: { socket: Socket }) => void silent.delete(socket.remotePort);
  // A further listener would tell Node that somebody answers there.
  for (const event of ["request", "checkContinue", "checkExpectation", "upgrade"])
    if (server.listenerCount(event)) server.on(event, hasAsked);
}
