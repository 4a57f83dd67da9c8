import { listOf, MAIN_SCREEN_LIST, recordOf, requestJson, sharedQuery } from "@core";
import type { Channel } from "./channel";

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

const channelsIn = (field: string) => (answer: unknown) => listOf(recordOf(answer)[field]).filter(isChannel);

/** The user's channels, and the public ones that they could join. */
export const CHANNELS = sharedQuery(
  "channels",
  (_: "all", signal): Promise<ListedChannel[]> =>
    requestJson("/api/channels?includePublic=1", { signal, parse: channelsIn("channels") }),
  MAIN_SCREEN_LIST,
);

export const DIRECT_MESSAGES = sharedQuery(
  "direct messages",
  (_: "all", signal): Promise<DirectMessage[]> => requestJson("/api/dms", { signal, parse: channelsIn("dms") }),
  MAIN_SCREEN_LIST,
);
