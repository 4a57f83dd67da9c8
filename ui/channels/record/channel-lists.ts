import { listOf, recordOf, requestJson, sharedQuery } from "@core";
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

/** The screens that open together need one answer. The main screen stands at once, without a line too, when its user comes back. */
const TOGETHER_MS = 5000;

/** The user's channels, and the public ones that they could join. */
export const CHANNELS = sharedQuery(
  "channels",
  (_: "all", signal): Promise<ListedChannel[]> =>
    requestJson("/api/channels?includePublic=1", { signal, parse: channelsIn("channels") }),
  { freshMs: TOGETHER_MS, keepMs: Number.POSITIVE_INFINITY },
);

export const DIRECT_MESSAGES = sharedQuery(
  "direct messages",
  (_: "all", signal): Promise<DirectMessage[]> => requestJson("/api/dms", { signal, parse: channelsIn("dms") }),
  { freshMs: TOGETHER_MS, keepMs: Number.POSITIVE_INFINITY },
);
