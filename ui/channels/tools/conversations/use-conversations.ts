import { useLoaded, useWrites } from "@core";
import { useState } from "react";
import { useChanges } from "../frame";
import {
  autoTitleConversation,
  type ChannelConversation,
  type ConversationChange,
  type ConversationSource,
  changeConversation,
  fetchConversations,
  fetchReplies,
  withChange,
} from "./conversation";

/** The engine looks through thousands of messages for them, and people write at any moment. */
const SETTLE_MS = 1000;

/** The conversations of a channel, the one that is open, and what can be done with them. */
export function useConversations(slug: string, source: ConversationSource, changes: number) {
  const loaded = useLoaded({ slug, source }, fetchConversations, { owner: slug });
  useChanges(changes, () => void loaded.reload({ quiet: true }), SETTLE_MS);
  const writes = useWrites();
  const titling = useWrites();
  /** As it was last known: the source filter may have taken it out of the list. */
  const [opened, setOpened] = useState<ChannelConversation | null>(null);
  const all = loaded.value ?? [];
  const find = (id: string) => all.find((one) => one.id === id) ?? (opened?.id === id ? opened : undefined);
  const open = opened && find(opened.id);
  // The head tells how many there are: when others have written on, they are fetched as well.
  const replies = useLoaded(open && { slug, id: open.id, count: open.replyCount }, fetchReplies, { owner: open?.id });

  const clearError = () => {
    writes.clearError();
    titling.clearError();
  };
  const show = (conversation: ChannelConversation | null) => {
    clearError();
    setOpened(conversation);
  };
  const take = (id: string, update: (one: ChannelConversation) => ChannelConversation) => {
    loaded.change((list) => list.map((one) => (one.id === id ? update(one) : one)));
    setOpened((now) => (now?.id === id ? update(now) : now));
    void loaded.reload({ quiet: true });
  };
  const change = async (conversation: ChannelConversation, wanted: ConversationChange, onDone?: () => void) => {
    const { id } = conversation;
    const isDone = await writes.write(
      id,
      () => changeConversation(slug, conversation, wanted),
      () => {
        take(id, (one) => withChange(one, wanted));
        onDone?.();
      },
    );
    // Somebody may have deleted it.
    if (!isDone) void loaded.reload({ quiet: true });
  };
  const title = ({ id }: ChannelConversation) =>
    void titling.write(
      "title",
      () => autoTitleConversation(slug, id),
      (made) => take(id, (one) => ({ ...one, title: made })),
    );

  return {
    loaded,
    all,
    find,
    open,
    replies,
    show,
    change,
    title,
    isChanging: writes.running,
    isTitling: titling.running("title"),
    error: titling.error ?? writes.error,
    clearError,
  };
}
