import { type RefObject, useLayoutEffect, useState } from "react";

/** List and detail side by side, or one in the place of the other. */
export type PaneLayout = "split" | "replace";

const SPLIT_FROM = 930;

export const paneLayoutForWidth = (width: number): PaneLayout => (width >= SPLIT_FROM ? "split" : "replace");

/** Follows the width of an element. */
export function usePaneLayout(element: RefObject<HTMLElement | null>): PaneLayout {
  const [layout, setLayout] = useState<PaneLayout>("split");
  useLayoutEffect(() => {
    const page = element.current;
    if (!page) return;
    const measure = () => setLayout(paneLayoutForWidth(page.clientWidth));
    measure();
    if (typeof ResizeObserver === "undefined") return;
    const observer = new ResizeObserver(measure);
    observer.observe(page);
    return () => observer.disconnect();
  }, [element]);
  return layout;
}
