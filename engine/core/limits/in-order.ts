import type { RequestListener } from "node:http";
import type { Socket } from "node:net";
import { SlowConnections } from "./slow-connections";

/** What all together may send ahead. */
const most = 64 * 1024 * 1024;
/** Its longest headers, and as much of a body as arrives before anybody reads it. */
const roomOfEach = 32 * 1024;
const sentAhead = new SlowConnections(most);

/**
 * Lets a connection have its next request only when the last one is answered, and reads no further while one waits. Whoever
 * sends many without waiting would fill the memory with them; browsers and programs that people use send one at a time.
 */
export function inOrder(serve: RequestListener): RequestListener {
  const lines = new WeakMap<Socket, (() => void)[]>();
  const readNoFurther = (socket: Socket) => {
    if (lines.get(socket)?.length) socket.pause();
  };
  return (request, response) => {
    const { socket } = request;
    // It was ended in the middle of what it had sent.
    if (socket.destroyed) return;
    const begin = () => {
      response.once("close", () => {
        const line = lines.get(socket);
        const next = socket.destroyed ? undefined : line?.shift();
        if (!next) lines.delete(socket);
        if (!line?.length) socket.resume();
        // What others ask for comes in between.
        if (next) setImmediate(next);
      });
      serve(request, response);
    };
    const line = lines.get(socket);
    if (line) {
      line.push(begin);
      sentAhead.hold(socket, response, roomOfEach);
      // Afterwards, as Node goes on reading at the end of each request.
      queueMicrotask(() => readNoFurther(socket));
    } else {
      lines.set(socket, []);
      begin();
    }
  };
}
