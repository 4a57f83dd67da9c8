/*
 * Counts the rail buttons that fit by measuring one of them, and counts anew when the number of
 * areas changes.
 */
import { watchSize } from "@core";
import { type RefObject, useLayoutEffect, useState } from "react";
import { visibleRailItems } from "./rail-overflow";

const GAP = 4;
const UNMEASURED_ROW = 56;

/** Measures after every layout and whenever the group's size changes. */
export function useRailOverflow(group: RefObject<HTMLElement | null>, count: number): number {
  const [visible, setVisible] = useState(count);
  useLayoutEffect(() => {
    const element = group.current;
    if (!element) return;
    return watchSize(element, () => {
      const row = element.querySelector<HTMLElement>(".rail-btn")?.offsetHeight;
      // A button 44 px high counts as 48 with its gap; without a measurable button the fallback
      // height applies.
      setVisible(visibleRailItems(count, element.clientHeight, row ? row + GAP : UNMEASURED_ROW));
    });
  }, [group, count]);
  return visible;
}
