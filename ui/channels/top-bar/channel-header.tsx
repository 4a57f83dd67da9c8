import { type ComponentType, useEffect } from "react";
import type { Channel, ChannelMember, Skin } from "../record";
import type { ChannelDetailsBundle } from "./channel-details";
import { type ChannelTab, type ChannelTabKey, channelTabs, type TabBadges } from "./channel-tabs";
import { ClassicChannelHeader } from "./classic-channel-header";
import { channelCodeSlot, useCodeWorkspaceEnabled } from "./code-slot";
import type { ConnectionStateProps } from "./connection-state";
import { NewChannelHeader } from "./new-channel-header";
import "./top-bar.css";

export interface ChannelHeaderProps extends ConnectionStateProps {
  channel: Channel;
  members: ChannelMember[];
  showMembers: boolean;
  onToggleMembers: () => void;
  activeTab: ChannelTabKey;
  onTabChange: (tab: ChannelTabKey) => void;
  tabBadges: TabBadges;
  skin?: Skin;
  /** Given to members only. */
  onLeave?: () => Promise<void>;
  /** The user has not joined. */
  readOnly?: boolean;
  /** What the details dialog of the new look needs. */
  details?: ChannelDetailsBundle;
}

export interface ChannelBarProps extends ChannelHeaderProps {
  tabs: readonly ChannelTab[];
}

/** The bar above a channel: what it is called, who is there, and its tabs. */
export function ChannelHeader(props: ChannelHeaderProps) {
  const { channel, skin = "classic", activeTab, onTabChange } = props;
  const hasCode = useCodeWorkspaceEnabled() && skin === "new" && channelCodeSlot.Pane !== undefined;
  const tabs = channelTabs(channel, hasCode);
  const isTabGone = !tabs.some((tab) => tab.key === activeTab);
  useEffect(() => {
    if (isTabGone) onTabChange("messages");
  }, [isTabGone, onTabChange]);
  const Bar: ComponentType<ChannelBarProps> = skin === "new" ? NewChannelHeader : ClassicChannelHeader;
  return <Bar {...props} tabs={tabs} />;
}
