import type { IncomingMessage, Server } from "node:http";
import type { Socket } from "node:net";

/** After a restart all clients of a large office come back in one moment, each with a dozen connections. */
export const mostSilent = { connections: 3000 };

/** The longest silent first. By both ends, as an encrypted connection has two sockets here. */
const silent = new Map<string, Socket>();
const nameOf = ({ remoteAddress, remotePort, localPort }: Socket) => `${remoteAddress} ${remotePort} ${localPort}`;

function waitFor(socket: Socket): void {
  silent.set(nameOf(socket), socket);
  if (silent.size <= mostSilent.connections) return;
  for (const [name, oldest] of silent) {
    silent.delete(name);
    oldest.destroy();
    return;
  }
}
const hasAsked = ({ socket }: { socket: Socket }) => void silent.delete(nameOf(socket));

/**
 * A program may have so many files open, and each connection is one. Whoever opens thousands and asks for nothing would
 * keep everybody else out: of these, the oldest end.
 */
export function endSilentConnections(server: Server): void {
  server.on("connection", (socket: Socket) => {
    const name = nameOf(socket);
    waitFor(socket);
    socket.once("close", () => silent.delete(name));
  });
  // A further listener would tell Node that somebody answers there.
  for (const event of ["request", "checkContinue", "checkExpectation", "upgrade"])
    if (server.listenerCount(event)) server.prependListener(event, hasAsked);
}

/** Until the whole of a request has come, its connection is as good as silent. */
export function waitForBody(request: IncomingMessage): void {
  waitFor(request.socket);
  request.once("close", () => hasAsked(request));
}
