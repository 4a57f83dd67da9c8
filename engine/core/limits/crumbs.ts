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

/** What may come on one connection while the engine does something else: so many pieces that are shorter than that. */
export const crumbsOf = { request: { most: 100, shorterThan: 256 }, socket: { most: 200, shorterThan: 64 } };
const cameInTurn = new Map<object, number>();

/**
 * On an encrypted connection each record comes by itself and may hold one letter, and thousands are there when the engine
 * looks. Answers whether they are too many.
 */
export function floodsWithCrumbs(
  connection: object,
  length: number,
  { most, shorterThan }: { most: number; shorterThan: number },
): boolean {
  if (length >= shorterThan) return false;
  if (!cameInTurn.size) setImmediate(() => cameInTurn.clear());
  const count = (cameInTurn.get(connection) ?? 0) + 1;
  cameInTurn.set(connection, count);
  return count > most;
}
