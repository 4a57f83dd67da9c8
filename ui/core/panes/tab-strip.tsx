import { ChevronLeft, ChevronRight } from "lucide-react";
import { type ReactNode, useCallback, useEffect, useRef, useState } from "react";
import { Icon } from "../look";
import { watchSize } from "./watch-size";

const SCROLL_STEP_PX = 220;
const EDGE_PX = 2;

export interface TabStripProps {
  /** How many tabs there are: others make another width. */
  count: number;
  /** The line of tabs alone. */
  children: ReactNode;
}

/** Around a line of tabs that may be wider than its place: arrows lead to those that are hidden on either side. */
export function TabStrip({ count, children }: TabStripProps) {
  const strip = useRef<HTMLDivElement>(null);
  const [hidden, setHidden] = useState({ left: false, right: false });

  const measure = useCallback(() => {
    const row = strip.current?.firstElementChild;
    if (!row) return;
    const left = row.scrollLeft > EDGE_PX;
    const right = row.scrollLeft + row.clientWidth < row.scrollWidth - EDGE_PX;
    setHidden((before) => (before.left === left && before.right === right ? before : { left, right }));
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: other tabs make another width
  useEffect(() => {
    const row = strip.current?.firstElementChild;
    if (row) return watchSize(row, measure);
  }, [measure, count]);

  const scrollBy = (left: number, behavior: ScrollBehavior) =>
    strip.current?.firstElementChild?.scrollBy({ left, behavior });
  return (
    <div
      ref={strip}
      className="tab-strip"
      onScrollCapture={measure}
      onWheel={(event) => scrollBy(event.deltaY, "instant")}
    >
      {children}
      {hidden.left && (
        <button
          type="button"
          className="tab-more back"
          aria-label="Scroll tabs left"
          tabIndex={-1}
          onClick={() => scrollBy(-SCROLL_STEP_PX, "smooth")}
        >
          <Icon icon={ChevronLeft} />
        </button>
      )}
      {hidden.right && (
        <button
          type="button"
          className="tab-more"
          aria-label="Scroll tabs right"
          tabIndex={-1}
          onClick={() => scrollBy(SCROLL_STEP_PX, "smooth")}
        >
          <Icon icon={ChevronRight} />
        </button>
      )}
    </div>
  );
}
