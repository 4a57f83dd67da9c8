import type { IncomingMessage, Server, ServerResponse } from "node:http";
import type { Socket } from "node:net";

/** After a restart all clients of a large office come back in one moment, each with a dozen connections. */
export const mostSilent = { connections: 3000 };
/** Clients keep connections for what they ask next. These have room of their own, or no client would have them for long. */
export const mostKept = { connections: 5000 };

type Line = Map<string, Socket>;
/** The longest silent first. By both ends, as an encrypted connection has two sockets here. */
const silent: Line = new Map();
/** Those on which something was asked, but for what somebody asks who is known. */
const kept: Line = new Map();
const nameOf = ({ remoteAddress, remotePort, localPort }: Socket) => `${remoteAddress} ${remotePort} ${localPort}`;

function waitFor(socket: Socket, line = silent, { connections } = mostSilent): void {
  line.set(nameOf(socket), socket);
  if (line.size <= connections) return;
  for (const [name, oldest] of line) {
    line.delete(name);
    oldest.destroy();
    return;
  }
}
function forget(name: string): void {
  silent.delete(name);
  kept.delete(name);
}

/**
 * A program may have so many files open, and each connection is one. Whoever opens thousands and asks for nothing would
 * keep everybody else out: of these, the oldest end.
 */
export function endSilentConnections(server: Server): void {
  server.on("connection", (socket: Socket) => {
    const name = nameOf(socket);
    waitFor(socket);
    socket.once("close", () => forget(name));
  });
  // A further listener would tell Node that somebody answers there.
  const events = ["request", "checkContinue", "checkExpectation", "upgrade"].filter((event) =>
    server.listenerCount(event),
  );
  for (const event of events)
    server.prependListener(event, ({ socket }: IncomingMessage, response: ServerResponse | Socket) => {
      forget(nameOf(socket));
      if (event === "upgrade") return;
      const wait = () => {
        if (!socket.destroyed) waitFor(socket, kept, mostKept);
      };
      wait();
      response.once("close", wait);
    });
}

/** Whoever is known may take their time over this request. */
export const keepFor = ({ socket }: IncomingMessage): void => void kept.delete(nameOf(socket));

/** Until the whole of a request has come, its connection is as good as silent. */
export function waitForBody(request: IncomingMessage): void {
  waitFor(request.socket);
  request.once("close", () => silent.delete(nameOf(request.socket)));
}
