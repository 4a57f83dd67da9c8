import { useEffect } from "react";
import { viewContextForChannel } from "../../agents";
import { type Channel, type ChannelMessage, isDirectMessage, isStoredId } from "../record";

/** Tells the agents' chat what the user has before them. */
export function useViewContext(channel: Channel, thread: ChannelMessage | undefined, tab: string): void {
  const { slug, name } = channel;
  const isDm = isDirectMessage(channel) || Boolean(channel.peer_id);
  const threadId = thread && isStoredId(thread.id) ? thread.id : null;
  const threadText = thread?.content;
  const showsLists = tab === "lists";
  // biome-ignore lint/correctness/useExhaustiveDependencies: the lists tab adds the list that is open in it
  useEffect(
    () => viewContextForChannel({ slug, name, isDm }, { threadId, threadText }),
    [slug, name, isDm, threadId, threadText, showsLists],
  );
}
