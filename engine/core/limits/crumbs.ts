import type { Socket } from "node:net";

/** After so many pieces they have to be this long on average: each costs a call, however short it is. */
const freePieces = 500;
const shortestPiece = 64;

/** To be told how long each piece is. Answers whether somebody sends a text letter by letter. */
export function countCrumbs(): (length: number) => boolean {
  let pieces = 0;
  let sum = 0;
  return (length) => {
    sum += length;
    return ++pieces > freePieces && sum < pieces * shortestPiece;
  };
}

/**
 * What may come on one connection while the engine does something else: so many pieces that are shorter than that, and fewer
 * with each request when it is a crowd that sends them.
 */
const crumbsOf = {
  request: { most: 100, mostInCrowd: 10, shorterThan: 256 },
  socket: { most: 200, mostInCrowd: 200, shorterThan: 64 },
};
const crowd = 1000;

/** Another one in each turn of the loop. */
let turn: { crumbs: number } | undefined;
function thisTurn() {
  if (!turn) setImmediate(() => (turn = undefined));
  turn ??= { crumbs: 0 };
  return turn;
}

/**
 * On an encrypted connection each record comes by itself and may hold one letter, and thousands are there when the engine
 * looks. Whoever sends too many is sent away as they come in: a paused connection would take in thousands that nobody hears of.
 */
export function endFloodOfCrumbs(connection: Socket, kind: () => keyof typeof crumbsOf): void {
  const { push } = connection;
  let count = 0;
  let countedIn: object | undefined;
  connection.push = (piece: Buffer | null, encoding) => {
    const { most, mostInCrowd, shorterThan } = crumbsOf[kind()];
    if (piece && piece.length < shorterThan) {
      const now = thisTurn();
      if (countedIn !== now && !connection.readableLength) count = 0;
      countedIn = now;
      now.crumbs++;
      if (++count > (now.crumbs > crowd ? mostInCrowd : most)) connection.destroy();
    }
    return push.call(connection, piece, encoding);
  };
}
