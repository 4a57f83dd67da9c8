import type { ChannelMember, ListedChannel, Skin } from "../record";
import type { ChannelDetailsBundle } from "./channel-details";
import type { ChannelTab, ChannelTabKey, TabBadges } from "./channel-tabs";
import type { ConnectionStateProps } from "./connection-state";

export interface ChannelHeaderProps extends ConnectionStateProps {
  channel: ListedChannel;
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
