/*
 * Chooses the header for the skin and works out the tabs that both kinds show. It also keeps the
 * active tab valid, by asking the owner to change it.
 */
import { type ComponentType, useEffect } from "react";
import type { ChannelBarProps, ChannelHeaderProps } from "./channel-bar";
import { channelTabs } from "./channel-tabs";
import { ClassicChannelHeader } from "./classic-channel-header";
import { channelCodeSlot, useCodeWorkspaceEnabled } from "./code-slot";
import { NewChannelHeader } from "./new-channel-header";
import "./top-bar.css";

/** The bar above a channel: what it is called, who is there, and its tabs. */
export function ChannelHeader(props: ChannelHeaderProps) {
  const { channel, skin = "classic", activeTab, onTabChange } = props;
  // The hook stands first so that it runs on every render; behind a condition it would break
  // React's rules.
  const hasCode = useCodeWorkspaceEnabled() && skin === "new" && channelCodeSlot.Pane !== undefined;
  const tabs = channelTabs(channel, hasCode);
  const isTabGone = !tabs.some((tab) => tab.key === activeTab);
  // A tab can vanish while open, as when the channel or skin changes. Messages is the one tab that
  // every channel keeps.
  useEffect(() => {
    if (isTabGone) onTabChange("messages");
  }, [isTabGone, onTabChange]);
  const Bar: ComponentType<ChannelBarProps> = skin === "new" ? NewChannelHeader : ClassicChannelHeader;
  return <Bar {...props} tabs={tabs} />;
}
