import type { WebSocket } from "ws";

/** What all sockets together may bring in one turn of the loop: the longest message of two people. */
const mostInTurn = 2 * 1024 * 1024;
/** So many of those that were put off are read in the next one. */
const mostSockets = 8;

let readInTurn = 0;
let isTurnPlanned = false;
const putOff: WebSocket[] = [];

function planTurn(): void {
  if (isTurnPlanned) return;
  isTurnPlanned = true;
  setImmediate(() => {
    isTurnPlanned = false;
    readInTurn = 0;
    for (const socket of putOff.splice(0, mostSockets)) socket.resume();
    if (putOff.length) planTurn();
  });
}

/** To be told what comes on a socket. Long messages of thousands that are there at once are read bit by bit. */
export function readInTurns(socket: WebSocket, length: number): void {
  readInTurn += length;
  planTurn();
  if (readInTurn <= mostInTurn || socket.isPaused) return;
  socket.pause();
  putOff.push(socket);
}
