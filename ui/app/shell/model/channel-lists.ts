import { listOf, recordOf, requestJson } from "@core";
import type { Channel } from "../../../channels";

/** A channel as the lists have it. */
export interface ListedChannel extends Channel {
  member_count?: number;
}

export interface DirectMessage extends Channel {
  peer_avatar?: string | null;
  last_message_at?: string | null;
  created_at?: string;
}

/** What a channel goes by, and can be opened with. */
export const isChannel = (value: unknown): value is ListedChannel & DirectMessage => {
  const { id, slug } = recordOf(value);
  return typeof id === "string" && typeof slug === "string" && slug !== "";
};

/** The name above a direct message's chat. */
export const directMessageName = ({ peer_name, name }: Channel): string => peer_name || name || "Direct Message";

/** A direct message goes by its other person. */
export const withShownName = (channel: Channel): Channel =>
  channel.type === "dm" || channel.peer_name ? { ...channel, name: directMessageName(channel) } : channel;

const channelsIn = (field: string) => (answer: unknown) => listOf(recordOf(answer)[field]).filter(isChannel);

export const fetchChannels = (): Promise<ListedChannel[]> =>
  requestJson("/api/channels?includePublic=1", { parse: channelsIn("channels") });

export const fetchDirectMessages = (): Promise<DirectMessage[]> =>
  requestJson("/api/dms", { parse: channelsIn("dms") });

/** Null for a channel that is not there or not for this user. */
export const fetchChannel = (slug: string): Promise<Channel | null> =>
  requestJson(`/api/channels/${encodeURIComponent(slug)}`, {
    parse: (answer) => [recordOf(answer)["channel"]].find(isChannel) ?? null,
  }).catch(() => null);
