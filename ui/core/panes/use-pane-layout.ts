import { type RefObject, useLayoutEffect, useState } from "react";
import { watchSize } from "./watch-size";

/** Beside each other, or one in the place of the other. */
export type PaneLayout = "split" | "replace";

export const SPLIT_PANE_MIN_WIDTH = 930;

export const paneLayoutForWidth = (width: number): PaneLayout => (width >= SPLIT_PANE_MIN_WIDTH ? "split" : "replace");

/** Follows the width of an element. */
export function usePaneLayout(element: RefObject<HTMLElement | null>): PaneLayout {
  const [layout, setLayout] = useState<PaneLayout>("split");
  useLayoutEffect(() => {
    const page = element.current;
    if (page) return watchSize(page, () => setLayout(paneLayoutForWidth(page.clientWidth)));
  }, [element]);
  return layout;
}
