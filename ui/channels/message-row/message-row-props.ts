import type { MessageRowHandlers } from "../list/row-handlers";
import type { ChannelMember, ChannelMessage, Skin } from "../record";

export interface MessageRowProps extends MessageRowHandlers {
  message: ChannelMessage;
  /** Written by the signed-in user. */
  isOwn?: boolean;
  /** The signed-in user is an admin of the channel. */
  canModerate?: boolean;
  /** It continues the row before it, without a head of its own. */
  isGrouped?: boolean;
  currentUserId?: string;
  channelSlug?: string;
  skin?: Skin;
  members?: ChannelMember[];
  onlineUserIds?: ReadonlySet<string>;
  /** Only these become links where a text names a channel. */
  knownChannelSlugs?: ReadonlySet<string>;
  /** What it says waits until it comes near. */
  isLate?: boolean;
}
