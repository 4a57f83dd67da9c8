import type { RequestListener } from "node:http";
import type { Socket } from "node:net";
import { lengthOf } from "./body-room";
import { SlowConnections } from "./slow-connections";

/** What all together may send ahead. */
const most = 64 * 1024 * 1024;
/** Its longest headers, and as much of a body as arrives before anybody reads it. */
const roomOfEach = 32 * 1024;
const sentAhead = new SlowConnections(most);

/** Whoever sends more ahead on one connection is no browser, and to read each takes longer than to send it. */
const mostAhead = 2;

/** So many requests begin in one turn of the loop, in which only one new connection is let in. */
const mostInTurn = 10;
const waiting: (() => void)[] = [];

function beginSome(): void {
  const some = waiting.splice(0, mostInTurn);
  if (waiting.length) setImmediate(beginSome);
  for (const begin of some) begin();
}

/** Thousands that arrive in one moment are not all answered before anybody else is looked at. */
function inTurn(begin: () => void): void {
  if (waiting.push(begin) === 1) setImmediate(beginSome);
}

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
      // Node throws away the body of whoever leaves before anybody reads it, though all of it may have come.
      if (lengthOf(request, 1)) serve(request, response);
      else inTurn(() => serve(request, response));
    };
    const line = lines.get(socket);
    if (line?.length === mostAhead) socket.destroy();
    else if (line) {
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
