import { useVirtualizer } from "@tanstack/react-virtual";
import type { RefObject } from "react";

/** So many cards cost nothing; of a longer lane only those are drawn that can be seen. */
const DRAWN_WHOLE = 60;
const CARD_HEIGHT = 96;

/** Which cards of a lane have to be drawn, and the room of the others. Cards are as high as their words. */
export function useShownCards(lane: RefObject<HTMLElement | null>, keys: readonly string[]) {
  const isLong = keys.length > DRAWN_WHOLE;
  const virtual = useVirtualizer({
    count: keys.length,
    enabled: isLong,
    getScrollElement: () => lane.current,
    getItemKey: (index) => keys[index] ?? index,
    estimateSize: () => CARD_HEIGHT,
    overscan: 6,
    // Until it has been measured, and in a page without layout.
    initialRect: { width: 0, height: 1000 },
  });
  const items = isLong ? virtual.getVirtualItems() : [];
  return {
    indexes: isLong ? items.map(({ index }) => index) : keys.map((_, index) => index),
    before: items[0]?.start ?? 0,
    height: isLong ? virtual.getTotalSize() : undefined,
    measure: isLong ? virtual.measureElement : undefined,
    reveal: (index: number) => {
      if (isLong) virtual.scrollToIndex(index);
      else lane.current?.querySelector(`[data-index="${index}"]`)?.scrollIntoView?.({ block: "nearest" });
    },
  };
}
