import { type RefObject, useEffect, useRef } from "react";

/** A value as it is when a late answer comes; null once its component is gone. */
export function useLatestIfShown<T>(value: T): RefObject<T | null> {
  const latest = useRef<T | null>(value);
  useEffect(() => {
    latest.current = value;
    return () => {
      latest.current = null;
    };
  });
  return latest;
}
