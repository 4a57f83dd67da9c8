import { useCallback, useEffect, useRef } from "react";

/**
 * For answers that may overtake each other: `const isNewest = begin()` before the question, and what comes when it no
 * longer is changes nothing. Beginning something else, or leaving the screen, outdates all that was begun.
 */
export function useNewest(): () => () => boolean {
  const newest = useRef(0);
  useEffect(() => () => void newest.current++, []);
  return useCallback(() => {
    const own = ++newest.current;
    return () => own === newest.current;
  }, []);
}
