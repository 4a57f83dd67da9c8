import type { Skin } from "./channel";
import type { ChannelMessage } from "./message";

export const isBroadcastReply = (message: ChannelMessage): boolean => message.broadcast === true && !!message.parentId;

/** What the channel's own list shows; the rest stands in threads. */
export function selectTopLevelMessages(messages: ChannelMessage[], skin: Skin): ChannelMessage[] {
  return messages.filter((message) => !message.parentId || (skin === "new" && isBroadcastReply(message)));
}
