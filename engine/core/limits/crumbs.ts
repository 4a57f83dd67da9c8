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
