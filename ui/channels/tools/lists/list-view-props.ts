import type { ChannelMember } from "../../record";
import type { ChannelList, ListColumn } from "./record";

/** What each view of an open list is given. */
export interface ListViewProps {
  channelSlug: string;
  list: ChannelList;
  /** In display order. */
  columns: readonly ListColumn[];
  members: readonly ChannelMember[];
  currentUserId?: string;
}
