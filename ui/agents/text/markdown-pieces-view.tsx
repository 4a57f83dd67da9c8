import { useIsNear } from "@core";
import { type ReactNode, useRef, useState } from "react";
import type { MarkdownPiece } from "./markdown-pieces";
import { PlainText } from "./plain-text";

/** Two screens: who scrolls finds it drawn. */
const NEAR = { margin: "1600px 0px" };
/** Of what may be drawn at once: the part of a long text that is added when it comes near. */
const LATER = 1 / 8;

export interface MarkdownPiecesProps {
  pieces: readonly MarkdownPiece[];
  /** The cost of what is drawn with them. */
  spent?: number;
  children: (piece: MarkdownPiece, index: number) => ReactNode;
}

/** However long a text is, only so much of it is read at once. The rest stands there as it was written until it comes near. */
export function MarkdownPieces({ pieces, spent = 0, children: draw }: MarkdownPiecesProps) {
  const late: { from: number; cost: number; pieces: MarkdownPiece[] }[] = [];
  let cost = spent;
  const soon = pieces.filter((piece, index) => {
    cost += piece.cost;
    if (cost <= 1) return true;
    const last = late.at(-1);
    if (last && last.cost + piece.cost <= LATER) {
      last.pieces.push(piece);
      last.cost += piece.cost;
    } else late.push({ from: index, cost: piece.cost, pieces: [piece] });
    return false;
  });
  return (
    <>
      {soon.map(draw)}
      {late.map(({ from, pieces }) => (
        <WhenNear key={`from ${from}`} text={pieces.map(({ text }) => text).join("")}>
          {() => pieces.map((piece, index) => draw(piece, from + index))}
        </WhenNear>
      ))}
    </>
  );
}

export interface WhenNearProps {
  /** Stands there until then. */
  text: string;
  /** It need not wait. */
  isSoon?: boolean;
  children: () => ReactNode;
}

/** Draws something once it comes near. From then on it stays, with what its user does in it. */
export function WhenNear({ text, isSoon = false, children: draw }: WhenNearProps) {
  const place = useRef<HTMLParagraphElement>(null);
  const isNear = useIsNear(place, NEAR);
  const [isDrawn, setDrawn] = useState(isSoon);
  if (isSoon && !isDrawn) setDrawn(true);
  return isDrawn || isNear ? draw() : <PlainText ref={place} text={text} />;
}
