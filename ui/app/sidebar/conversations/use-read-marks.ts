import { type Loaded, requestJson, useLatest, type Writes } from "@core";
import { useCallback, useEffect, useRef } from "react";
import { onAgentReplyFinished } from "../../../agents";
import { type Conversation, conversationPath, type UnreadSupport } from "./conversation";

interface ReadMarksOptions {
  loaded: Loaded<Conversation[]>;
  activeId: string | null;
  unreadSupport: UnreadSupport;
  writes: Writes;
}

const putUnread = (id: string, unread: boolean) =>
  requestJson(`${conversationPath(id)}/read`, {
    method: "PUT",
    json: { unread },
    failure: "Could not mark the conversation as unread.",
  });

/** Which conversations have something new. The open one is read, unless the user wants to come back to it. */
export function useReadMarks({ loaded, activeId, unreadSupport, writes }: ReadMarksOptions) {
  const { value, change, reload } = loaded;
  const { write } = writes;
  const isKept = unreadSupport !== "no";
  /** Stay unread although they are open: a list that is loaded does not mark them read. */
  const keptUnread = useRef(new Set<string>());
  const list = useLatest(value);
  const support = useLatest(unreadSupport);

  const setLocal = useCallback(
    (id: string, unread: boolean) => {
      const known = list.current?.find((conversation) => conversation.id === id);
      if (!known || known.unread === unread) return;
      change((before) => before.map((other) => (other.id === id ? { ...other, unread } : other)));
    },
    [change],
  );

  const markRead = useCallback(
    (id: string) => {
      keptUnread.current.delete(id);
      if (!isKept) return;
      setLocal(id, false);
      // Opening a conversation again tries again.
      putUnread(id, false).catch(() => undefined);
    },
    [isKept, setLocal],
  );

  const markUnread = async (id: string) => {
    keptUnread.current.add(id);
    setLocal(id, true);
    if (await write(id, () => putUnread(id, true))) return;
    keptUnread.current.delete(id);
    setLocal(id, false);
  };

  const markOpened = useLatest(markRead);

  useEffect(() => {
    // One that has just begun is not on the engine's list yet, and nothing in it is new.
    const isNew = list.current?.every(({ id }) => id !== activeId);
    if (activeId && !isNew) markOpened.current(activeId);
  }, [activeId]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another open conversation has just been marked
  useEffect(() => {
    const open = value?.find(({ id }) => id === activeId);
    if (open?.unread && !keptUnread.current.has(open.id)) markOpened.current(open.id);
  }, [value]);

  useEffect(() => {
    const repliedMeanwhile = new Set<string>();
    const onReply = (id: string | null, isOnScreen: boolean) => {
      // A conversation that has just begun is not listed yet, and only the engine knows what is new in one that was left.
      const isListed = list.current?.some((conversation) => conversation.id === id);
      if (!isListed || !isOnScreen) void reload({ quiet: true });
      if (!id || !isOnScreen) return;
      if (document.hasFocus()) return markOpened.current(id);
      if (support.current !== "yes") return;
      repliedMeanwhile.add(id);
      keptUnread.current.add(id);
      setLocal(id, true);
    };
    const onFocus = () => {
      for (const id of repliedMeanwhile) markOpened.current(id);
      repliedMeanwhile.clear();
    };
    const unsubscribe = onAgentReplyFinished(onReply);
    window.addEventListener("focus", onFocus);
    return () => {
      unsubscribe();
      window.removeEventListener("focus", onFocus);
    };
  }, [reload, setLocal]);

  return { canMark: unreadSupport === "yes", markRead, markUnread };
}
