/*
 * Draws the channel's tabs as an accessible tab list with a count on each. The active tab is the
 * caller's: clicks and moves by useRoving both go to onTabChange, and the new value comes back as
 * a prop.
 */
import { Count, TabStrip, useRoving } from "@core";
import { useEffect } from "react";
import { type ChannelTab, type ChannelTabKey, TAB_PANEL_ID, type TabBadges, tabId } from "./channel-tabs";

export interface ChannelTabStripProps {
  tabs: readonly ChannelTab[];
  activeTab: ChannelTabKey;
  onTabChange: (tab: ChannelTabKey) => void;
  tabBadges: TabBadges;
}

/** The channel's tabs in one line, which scrolls where it is too narrow. */
export function ChannelTabStrip({ tabs, activeTab, onTabChange, tabBadges }: ChannelTabStripProps) {
  const roving = useRoving({
    values: tabs.map((tab) => tab.key),
    disabled: tabs.map(() => false),
    current: activeTab,
    onMove: onTabChange,
  });
  useEffect(() => {
    // Brings a tab chosen elsewhere into view, and "nearest" scrolls no further than needed. The
    // second optional call covers environments without scrollIntoView, such as jsdom.
    document.getElementById(tabId(activeTab))?.scrollIntoView?.({ block: "nearest", inline: "nearest" });
  }, [activeTab]);
  return (
    <TabStrip count={tabs.length}>
      <div className="tabs" role="tablist" aria-label="Channel views">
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
    </TabStrip>
  );
}
