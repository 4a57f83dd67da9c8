import { useLatest, useWindowEvents } from "@core";
import { useCallback, useEffect, useMemo, useReducer, useRef, useState } from "react";
import {
  emitChannelUnreadChanged,
  fetchMarkedUnread,
  markChannelActivityRead,
  setMarkedUnreadFrom,
} from "../realtime/unread-marks";

/** A channel counts as read when it has been in view for this long. */
const READ_DELAY_MS = 1_500;

export interface UnreadBoundaryOptions {
  slug: string;
  isMember: boolean;
  /** Only the new look shows and sets marks. */
  hasMarks: boolean;
  /** Those that are loaded. */
  messages: readonly { id: string }[];
  /** Empties the host's own count. */
  markRead: () => void;
  onError: (text: string) => void;
}

export interface UnreadBoundary {
  /** The message that the user marked the channel unread from. */
  boundaryId: string | null;
  markUnread: (messageId: string) => Promise<boolean>;
  markAsRead: () => void;
  /** Leaves a marked channel unread. */
  guardedMarkRead: () => void;
  /** Messages of others have come into view. */
  noteSeen: () => void;
}

/** Decides when the open channel is read, and keeps the mark that the user set against that. */
export function useUnreadBoundary(options: UnreadBoundaryOptions): UnreadBoundary {
  const { slug, isMember, hasMarks, messages } = options;
  const latest = useLatest(options);
  const [boundaryId, setBoundaryId] = useState<string | null>(null);
  const visit = useRef({ boundary: boundaryId, ready: false, seenUnfocused: false });

  const setBoundary = useCallback((messageId: string | null) => {
    visit.current.boundary = messageId;
    setBoundaryId(messageId);
    return messageId;
  }, []);

  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const startDelay = useCallback(() => {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => {
      if (visit.current.boundary) return;
      // Whoever has gone meanwhile has not read what came since.
      if (!document.hasFocus()) {
        visit.current.seenUnfocused = true;
        return;
      }
      void markChannelActivityRead(slug).then((isRead) => {
        if (isRead && !visit.current.boundary) emitChannelUnreadChanged({ slug, marked: false });
      });
    }, READ_DELAY_MS);
  }, [slug]);

  // Once the message is deleted, the mark stands at the next one, if there is any.
  const [looks, lookAgain] = useReducer((count: number) => count + 1, 0);
  const isThere = boundaryId !== null && messages.some(({ id }) => id === boundaryId);
  const lastThere = useRef<string | null>(null);
  useEffect(() => {
    if (!isThere && boundaryId && lastThere.current === boundaryId) lookAgain();
    lastThere.current = isThere ? boundaryId : null;
  }, [isThere, boundaryId]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another message that is gone looks again
  useEffect(() => {
    let left = false;
    visit.current = { boundary: null, ready: false, seenUnfocused: false };
    setBoundaryId(null);
    const begin = () => {
      visit.current.ready = true;
      startDelay();
    };
    const lookUp = async () => {
      const marked = await fetchMarkedUnread(slug);
      if (left) return;
      if (!marked) return begin();
      visit.current.ready = true;
      setBoundary(marked.messageId);
      emitChannelUnreadChanged({ slug, marked: true });
    };
    if (isMember && hasMarks) void lookUp();
    else if (isMember) begin();
    return () => {
      left = true;
      clearTimeout(timer.current);
    };
  }, [slug, isMember, hasMarks, looks, setBoundary, startDelay]);

  const noteSeen = useCallback(() => {
    // Before that, the opening itself starts the delay.
    if (!visit.current.ready || visit.current.boundary) return;
    if (document.hasFocus()) startDelay();
    else visit.current.seenUnfocused = true;
  }, [startDelay]);
  useWindowEvents({
    focus() {
      if (!visit.current.seenUnfocused) return;
      visit.current.seenUnfocused = false;
      if (!visit.current.boundary) startDelay();
    },
  });

  return useMemo(
    () => ({
      boundaryId,
      noteSeen,
      async markUnread(messageId) {
        const here = visit.current;
        const before = here.boundary;
        // Holds off the delay from now on: reading the channel meanwhile would end the mark on the engine.
        here.boundary = messageId;
        if (!(await setMarkedUnreadFrom(slug, messageId))) {
          here.boundary = before;
          return false;
        }
        setBoundary(messageId);
        emitChannelUnreadChanged({ slug, marked: true });
        return true;
      },
      async markAsRead() {
        const { boundary } = visit.current;
        if (!boundary) return;
        setBoundary(null);
        emitChannelUnreadChanged({ slug, marked: false });
        latest.current.markRead();
        if (await markChannelActivityRead(slug)) return;
        setBoundary(boundary);
        emitChannelUnreadChanged({ slug, marked: true });
        latest.current.onError("Could not mark as read - try again");
      },
      guardedMarkRead() {
        if (!visit.current.boundary) latest.current.markRead();
      },
    }),
    [boundaryId, noteSeen, setBoundary, slug],
  );
}
