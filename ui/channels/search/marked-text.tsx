import type { TextSegment } from "./matched-text";

/** A text in which the words that were searched for stand out. */
export const MarkedText = ({ segments }: { segments: readonly TextSegment[] }) =>
  segments.map(({ text, hit }, place) => (hit ? <mark key={place}>{text}</mark> : text));
