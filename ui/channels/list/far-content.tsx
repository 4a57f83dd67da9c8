import { type ReactNode, startTransition, useEffect, useRef, useState } from "react";

/** Some screens: what is nearer is there before it can be scrolled to. */
const NEAR = "4000px 0px";

export interface FarContentProps {
  /** Draws it wherever it is. */
  needed: boolean;
  children: () => ReactNode;
}

/**
 * Leaves a part of a long list out while it is far from sight; its height stays, so that nothing moves. A part that
 * somebody is writing in stays.
 */
export function FarContent({ needed, children }: FarContentProps) {
  const place = useRef<HTMLDivElement>(null);
  const [height, setHeight] = useState<number | null>(null);
  const isDrawn = height === null || needed;

  useEffect(() => {
    const element = place.current;
    if (!element || typeof IntersectionObserver === "undefined") return;
    const root = element.closest("[data-message-list]");
    const observer = new IntersectionObserver(
      (entries) => {
        const entry = entries.at(-1);
        if (!entry) return;
        if (entry.isIntersecting) startTransition(() => setHeight(null));
        else if (entry.boundingClientRect.height > 0 && !element.querySelector("textarea, input, select, :focus")) {
          setHeight(entry.boundingClientRect.height);
        }
      },
      { root, rootMargin: NEAR },
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, []);

  return (
    <div ref={place} className="message-chunk" style={isDrawn ? undefined : { height }}>
      {isDrawn && children()}
    </div>
  );
}
