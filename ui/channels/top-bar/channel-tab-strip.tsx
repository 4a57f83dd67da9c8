import { Count, Icon, useRoving, watchSize } from "@core";
import { ChevronLeft, ChevronRight } from "lucide-react";
import { useCallback, useEffect, useRef, useState } from "react";
import { type ChannelTab, type ChannelTabKey, TAB_PANEL_ID, type TabBadges, tabId } from "./channel-tabs";

const SCROLL_STEP_PX = 220;
const EDGE_PX = 2;

export interface ChannelTabStripProps {
  tabs: readonly ChannelTab[];
  activeTab: ChannelTabKey;
  onTabChange: (tab: ChannelTabKey) => void;
  tabBadges: TabBadges;
}

/** Whether tabs are hidden on either side of a narrow strip. */
function useOverflow(tabCount: number, activeTab: ChannelTabKey) {
  const strip = useRef<HTMLDivElement>(null);
  const [hidden, setHidden] = useState({ left: false, right: false });

  const measure = useCallback(() => {
    const row = strip.current;
    if (!row) return;
    const left = row.scrollLeft > EDGE_PX;
    const right = row.scrollLeft + row.clientWidth < row.scrollWidth - EDGE_PX;
    setHidden((before) => (before.left === left && before.right === right ? before : { left, right }));
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: other tabs make another width
  useEffect(() => {
    if (strip.current) return watchSize(strip.current, measure);
  }, [measure, tabCount]);

  useEffect(() => {
    document.getElementById(tabId(activeTab))?.scrollIntoView?.({ block: "nearest", inline: "nearest" });
    measure();
  }, [activeTab, measure]);

  return { strip, hidden, measure };
}

/** The channel's tabs in one line, which scrolls where it is too narrow. */
export function ChannelTabStrip({ tabs, activeTab, onTabChange, tabBadges }: ChannelTabStripProps) {
  const { strip, hidden, measure } = useOverflow(tabs.length, activeTab);
  const roving = useRoving({
    values: tabs.map((tab) => tab.key),
    disabled: tabs.map(() => false),
    current: activeTab,
    onMove: onTabChange,
  });
  const scrollBy = (left: number) => strip.current?.scrollBy({ left, behavior: "smooth" });
  return (
    <div className="channel-tabs">
      <div
        ref={strip}
        className="tabs"
        role="tablist"
        aria-label="Channel views"
        onScroll={measure}
        onWheel={(event) => {
          event.currentTarget.scrollLeft += event.deltaY;
        }}
      >
        {tabs.map(({ key, label }) => (
          <button
            key={key}
            type="button"
            role="tab"
            id={tabId(key)}
            className="tab"
            aria-selected={key === activeTab}
            aria-controls={TAB_PANEL_ID}
            onClick={() => onTabChange(key)}
            {...roving(key)}
          >
            {label}
            <Count value={tabBadges[key] ?? 0} />
          </button>
        ))}
      </div>
      {hidden.left && (
        <button
          type="button"
          className="tab-more back"
          aria-label="Scroll tabs left"
          tabIndex={-1}
          onClick={() => scrollBy(-SCROLL_STEP_PX)}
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
          onClick={() => scrollBy(SCROLL_STEP_PX)}
        >
          <Icon icon={ChevronRight} />
        </button>
      )}
    </div>
  );
}
