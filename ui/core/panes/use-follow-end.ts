import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";
import { useLatest } from "../use-latest";
import { scrollNear } from "./scroll-near";

export const SCROLL_FOLLOW_THRESHOLD_PX = 100;
/** As long as a smooth scroll to the end may take: what grows meanwhile must not cut it short. */
export const SMOOTH_SCROLL_GRACE_MS = 800;

/** A scroll that has not begun by then has no way to go: its target is in sight. */
export const SCROLL_BEGINS_WITHIN_MS = 200;

export interface FollowEnd {
  scroller: RefObject<HTMLDivElement | null>;
  content: RefObject<HTMLDivElement | null>;
  onScroll: () => void;
  onScrollEnd: () => void;
  /** Whether the button that leads back to the end shows, and how many messages came meanwhile. */
  away: boolean;
  unseen: number;
  scrollToEnd: () => void;
  /** Another scroll begins: the end lets go until it is over. */
  release: () => void;
  /** Takes what came as seen without going there. */
  dismiss: () => void;
}

const isMotionOff = () => document.documentElement.dataset["tqMotion"] === "off";

/**
 * Keeps a list at its end while the reader is there, whatever grows: new messages, streamed text, images that load.
 * `onSeen` hears whenever messages count as seen; `near` says how close to the end counts as there.
 */
export function useFollowEnd(
  count: number,
  streams: number,
  onSeen: () => void,
  near = SCROLL_FOLLOW_THRESHOLD_PX,
): FollowEnd {
  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const state = useRef({ follows: true, top: 0, smoothUntil: 0, seen: 0, filled: false, released: false });
  const [pill, setPill] = useState({ away: false, unseen: 0 });

  const latest = useLatest({ count, onSeen });

  const see = useCallback(() => {
    const { count: all, onSeen: tell } = latest.current;
    const hasNew = state.current.seen !== all;
    state.current.seen = all;
    setPill((before) => (before.away || before.unseen ? { away: false, unseen: 0 } : before));
    if (hasNew) tell();
  }, []);

  /** Whoever reads further up is held in place while rows come and go. At the end that would carry the list away with one. */
  const follow = useCallback((follows: boolean) => {
    state.current.follows = follows;
    const anchor = follows ? "none" : "";
    const style = scroller.current?.style;
    if (style && style.overflowAnchor !== anchor) style.overflowAnchor = anchor;
  }, []);

  const toEnd = useCallback(
    (behavior: ScrollBehavior) => {
      follow(true);
      const list = scroller.current;
      if (list && behavior === "smooth") scrollNear(list, list.scrollHeight - list.clientHeight);
      list?.scrollTo?.({ top: list.scrollHeight, behavior });
      // A list that has shrunk ends further up, which is no way that the reader took.
      if (list) state.current.top = list.scrollTop;
    },
    [follow],
  );
  const smoothlyToEnd = useCallback(() => {
    if (isMotionOff()) return toEnd("instant");
    state.current.smoothUntil = Date.now() + SMOOTH_SCROLL_GRACE_MS;
    toEnd("smooth");
  }, [toEnd]);

  const unbegun = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(unbegun.current), []);

  const onScroll = useCallback(() => {
    clearTimeout(unbegun.current);
    const list = scroller.current;
    if (!list) return;
    const { follows, top, released } = state.current;
    state.current.top = list.scrollTop;
    if (released) return;
    const distance = list.scrollHeight - list.scrollTop - list.clientHeight;
    // Only a way up leaves the end. It may have moved on since the list was sent there.
    const onItsWay = follows && list.scrollTop >= top;
    follow(distance <= near || onItsWay);
    if (state.current.follows) see();
    else if (follows) setPill({ away: true, unseen: 0 });
  }, [see, near, follow]);
  const onScrollEnd = useCallback(() => {
    state.current.released = false;
    onScroll();
  }, [onScroll]);
  const release = useCallback(() => {
    follow(false);
    state.current.released = true;
    setPill((before) => ({ ...before, away: true }));
    clearTimeout(unbegun.current);
    unbegun.current = setTimeout(onScrollEnd, SCROLL_BEGINS_WITHIN_MS);
  }, [onScrollEnd, follow]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a stream that begins or ends moves the end as well
  useLayoutEffect(() => {
    const { follows, seen, filled, smoothUntil } = state.current;
    if (follows) {
      // A conversation opens at its end; only what comes later is scrolled to. When much comes at once, each new way would
      // begin before the last has got anywhere.
      if (filled && Date.now() >= smoothUntil) smoothlyToEnd();
      else toEnd("instant");
      state.current.filled = count > 0;
      see();
    } else if (count > seen) {
      setPill({ away: true, unseen: count - seen });
    } else {
      // Some were deleted, or are no news any more.
      state.current.seen = count;
      setPill((before) => (before.unseen ? { ...before, unseen: 0 } : before));
    }
  }, [count, streams, see, smoothlyToEnd, toEnd]);

  useEffect(() => {
    if (typeof ResizeObserver === "undefined") return;
    const observer = new ResizeObserver(() => {
      if (state.current.follows) toEnd(Date.now() < state.current.smoothUntil ? "smooth" : "instant");
    });
    for (const element of [scroller.current, content.current]) if (element) observer.observe(element);
    return () => observer.disconnect();
  }, [toEnd]);

  const scrollToEnd = useCallback(() => {
    state.current.released = false;
    smoothlyToEnd();
    see();
  }, [smoothlyToEnd, see]);

  return { scroller, content, onScroll, onScrollEnd, ...pill, scrollToEnd, release, dismiss: see };
}
