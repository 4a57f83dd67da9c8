import { type RefObject, useRef } from "react";

/** What a value is now, for what outlives the drawing that it was made in: a timer, a listener, an answer. */
export function useLatest<T>(value: T): RefObject<T> {
  const latest = useRef(value);
  latest.current = value;
  return latest;
}
