/** Moves one axis of a view as a scroll would: never past the ends of what it shows. */
export function panWithin(offset: number, delta: number, room: number, content: number): number {
  return content <= room ? offset : Math.min(0, Math.max(room - content, offset - delta));
}
