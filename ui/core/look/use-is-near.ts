import { type RefObject, startTransition, useEffect, useState } from "react";

export interface NearOptions {
  /** How far from view counts as near. */
  margin: string;
  /** What holds where nothing tells what is in view. */
  unseen?: boolean;
}

/** Whether something has come near what is in view. It stays so: who scrolls back finds it as it was. */
export function useIsNear(place: RefObject<Element | null>, { margin, unseen = false }: NearOptions): boolean {
  const [isNear, setNear] = useState(() => unseen && typeof IntersectionObserver === "undefined");
  useEffect(() => {
    if (isNear || !place.current || typeof IntersectionObserver === "undefined") return;
    const sight = new IntersectionObserver(
      (seen) => seen.at(-1)?.isIntersecting && startTransition(() => setNear(true)),
      { rootMargin: margin, scrollMargin: margin },
    );
    sight.observe(place.current);
    return () => sight.disconnect();
  }, [place, margin, isNear]);
  return isNear;
}
