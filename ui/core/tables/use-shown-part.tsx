import { useEffect, useRef, useState } from "react";
import { Button } from "../look";
import { useLatest } from "../use-latest";

/** So many cost nothing. */
const SHOWN_AT_ONCE = 200;

/**
 * How much of a long list is drawn: `atOnce` at a time, but at least `least`. `end` stands after it: more comes when somebody
 * scrolls there.
 */
export function useShownPart(count: number, least = 0, atOnce = SHOWN_AT_ONCE) {
  const [scrolled, setShown] = useState(atOnce);
  const shown = Math.max(scrolled, least);
  const showMore = () => setShown(shown + atOnce);
  return { shown, end: count > shown && <PartEnd key={shown} hidden={count - shown} onReached={showMore} /> };
}

function PartEnd({ hidden, onReached }: { hidden: number; onReached: () => void }) {
  const end = useRef<HTMLButtonElement>(null);
  const latest = useLatest(onReached);
  useEffect(() => {
    if (!end.current || typeof IntersectionObserver === "undefined") return;
    const sight = new IntersectionObserver(([seen]) => {
      if (seen?.isIntersecting) latest.current();
    });
    sight.observe(end.current);
    return () => sight.disconnect();
  }, []);
  return (
    <Button ref={end} kind="quiet" small onClick={onReached}>
      {`+${hidden} more`}
    </Button>
  );
}
