import { recordOf, requestJson, safePath, wasAnswered } from "@core";
import { type Channel, isChannel } from "../../../channels";

/** The name above a direct message's chat. */
export const directMessageName = ({ peer_name, name }: Channel): string => peer_name || name || "Direct Message";

/** A direct message goes by its other person. */
export const withShownName = (channel: Channel): Channel =>
  channel.type === "dm" || channel.peer_name ? { ...channel, name: directMessageName(channel) } : channel;

/** Null for a channel that is not there or not for this user; undefined when nobody can tell. */
export const fetchChannel = (slug: string): Promise<Channel | null | undefined> =>
  requestJson(safePath`/api/channels/${slug}`, {
    parse: (answer) => [recordOf(answer)["channel"]].find(isChannel) ?? null,
  }).catch((failure) => (wasAnswered(failure) && failure.status === 404 ? null : undefined));
