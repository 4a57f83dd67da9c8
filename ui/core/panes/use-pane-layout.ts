import { type RefObject, useLayoutEffect, useState } from "react";
import { watchSize } from "./watch-size";

/** Beside each other, or one in the place of the other. */
export type PaneLayout = "split" | "replace";

export const SPLIT_PANE_MIN_WIDTH = 930;

export const paneLayoutForWidth = (width: number, splitFrom = SPLIT_PANE_MIN_WIDTH): PaneLayout =>
  width >= splitFrom ? "split" : "replace";

/** Follows the width of an element. `splitFrom` is the least room for both. */
export function usePaneLayout(element: RefObject<HTMLElement | null>, splitFrom?: number): PaneLayout {
  const [layout, setLayout] = useState<PaneLayout>("split");
  useLayoutEffect(() => {
    const page = element.current;
    if (page) return watchSize(page, () => setLayout(paneLayoutForWidth(page.clientWidth, splitFrom)));
  }, [element, splitFrom]);
  return layout;
}
