import { useVirtualizer } from "@tanstack/react-virtual";
import { type RefObject, useLayoutEffect, useState } from "react";

/** So many rows cost nothing; of a longer table only those are drawn that can be seen. */
const DRAWN_WHOLE = 200;

export interface ShownRows {
  /** The places of the drawn rows. */
  indexes: readonly number[];
  /** The room of those before them, and after. */
  before: number;
  after: number;
  /** The height of the whole table where not all of it is drawn. It must not shrink while rows come and go. */
  height?: number;
  /** Brings a row on screen, drawn or not. */
  reveal: (index: number) => void;
}

/** Which rows of a table have to be drawn while the nearest `scroll` around it moves. */
export function useShownRows(table: RefObject<HTMLElement | null>, count: number): ShownRows {
  const isLong = count > DRAWN_WHOLE;
  const [place, setPlace] = useState({ scroller: null as HTMLElement | null, margin: 0, head: 0, rowHeight: 30 });
  // biome-ignore lint/correctness/useExhaustiveDependencies: measured anew with another list
  useLayoutEffect(() => {
    const body = table.current?.querySelector("tbody");
    const scroller = table.current?.closest<HTMLElement>(".scroll") ?? null;
    const row = body?.querySelector<HTMLElement>("tr[data-row]");
    if (!isLong || !table.current || !body || !scroller) return;
    const { top } = body.getBoundingClientRect();
    const head = top - table.current.getBoundingClientRect().top;
    const margin = top - scroller.getBoundingClientRect().top + scroller.scrollTop;
    setPlace((before) => ({ scroller, margin, head, rowHeight: row?.offsetHeight || before.rowHeight }));
  }, [table, isLong, count]);

  const { scroller, margin, head, rowHeight } = place;
  const virtual = useVirtualizer({
    count,
    enabled: isLong,
    getScrollElement: () => scroller,
    estimateSize: () => rowHeight,
    scrollMargin: margin,
    // A revealed row stands clear of the heads, which stay in view, and of a pager.
    scrollPaddingStart: margin,
    scrollPaddingEnd: rowHeight,
    overscan: 10,
    // Until it has been measured, and in a page without layout.
    initialRect: { width: 0, height: 1000 },
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the sizes that it keeps were guessed
  useLayoutEffect(() => virtual.measure(), [rowHeight]);

  if (!isLong) {
    const reveal = (index: number) =>
      table.current?.querySelector(`tr[data-row="${index}"]`)?.scrollIntoView?.({ block: "nearest" });
    return { indexes: Array.from({ length: count }, (_, index) => index), before: 0, after: 0, reveal };
  }
  const items = virtual.getVirtualItems();
  return {
    indexes: items.map(({ index }) => index),
    before: (items[0]?.start ?? margin) - margin,
    after: margin + virtual.getTotalSize() - (items.at(-1)?.end ?? margin),
    height: head + virtual.getTotalSize(),
    reveal: (index) => virtual.scrollToIndex(index),
  };
}
