import type { Server } from "node:http";
import type { Socket } from "node:net";
import { endFloodOfCrumbs } from "./crumbs";
import { ReadingTurns } from "./read-in-turns";

const pieceLength = 2048;
/** Whole pictures are read in less. What takes longer is thousands of requests, or a body in as many parts. */
const mostMs = 0.3;
/** In milliseconds: for all connections in one turn of the loop. */
const turns = new ReadingTurns(10);

/**
 * Node reads all that has come on a connection in one go, though its first words may have ended it, and hundreds of
 * connections in the same turn. In pieces, the rest waits until others were read, and is thrown away with the connection.
 */
export function readInPieces(server: Server, event: "connection" | "secureConnection"): void {
  server.on(event, (socket: Socket) => {
    const [parse] = socket.listeners("data");
    if (!parse) return;
    const isParsed = () => socket.listeners("data").includes(parse);
    endFloodOfCrumbs(socket, () => (isParsed() ? "request" : "socket"));
    const readUntil = (until: number, data: Buffer) => {
      for (let at = 0; at < data.length && !socket.destroyed; at += pieceLength) {
        if (at ? performance.now() > until : turns.isOver) {
          // Whoever paused it goes on by themselves.
          if (!socket.isPaused()) turns.putOff(socket, data.length - at);
          return void socket.pause().unshift(data.subarray(at));
        }
        const end = at + pieceLength;
        const waiting = socket.readableLength;
        parse.call(socket, data.subarray(at, end));
        if (end < data.length && !isParsed()) {
          // It was an upgrade. What was left of this piece is put back by whoever reads on, and comes before the rest.
          socket.read(socket.readableLength - waiting);
          return void socket.unshift(data.subarray(end));
        }
      }
    };
    const read = (data: Buffer) => {
      const begun = performance.now();
      readUntil(begun + mostMs, data);
      turns.take(performance.now() - begun);
    };
    socket.off("data", parse as () => void);
    // By this name Node takes its own listener away.
    socket.on("data", Object.assign(read, { listener: parse }));
  });
}
