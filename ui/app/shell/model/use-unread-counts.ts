/*
 * Keeps the unread counts by channel and for the activity, and renews them by polling, when the
 * connection returns and soon after a message. Each load takes a number, and reading something
 * notes the number of the latest load. An answer counts only if its load began after that reading,
 * so a late one can't bring back what the user has just read. Events and `markChannelRead` change
 * the counts at once, without waiting for an answer.
 */
import {
  bridge,
  getUserData,
  onLineBack,
  pollWhileVisible,
  recordOf,
  requestJson,
  textOf,
  useWindowEvents,
} from "@core";
import { useCallback, useEffect, useRef, useState } from "react";
import {
  applyMarkedUnreadChange,
  CHANNEL_UNREAD_CHANGED_EVENT,
  channelOnScreen,
  mergeMarkedUnread,
  parseMarkedUnread,
} from "../../../channels";
import { ACTIVITY_READ_EVENT, activityUnreadForActorFilter, parseUnreadSummary } from "../../../personal";

type Counts = Record<string, number>;

const EVERY_MS = 15_000;
const SOON_MS = 1000;

const countsOf = (value: unknown): Counts =>
  Object.fromEntries(
    Object.entries(recordOf(value)).flatMap(([slug, count]) => (typeof count === "number" ? [[slug, count]] : [])),
  );

/**
 * The equal number of keys makes one direction enough: {lab: 2} and {orders: 2} differ because the
 * second has no lab.
 */
const isSame = (one: Counts, other: Counts): boolean => {
  const slugs = Object.keys(one);
  return slugs.length === Object.keys(other).length && slugs.every((slug) => one[slug] === other[slug]);
};

const parseUnreads = (answer: unknown): Counts => {
  const { unreads, markedUnread } = recordOf(answer);
  return mergeMarkedUnread(countsOf(unreads), parseMarkedUnread(markedUnread));
};

/**
 * If the request fails, the host's own counts stand in, or none when the host can't give them.
 */
const fetchChannelUnreads = (): Promise<Counts> =>
  requestJson("/api/channels/me/channel-unreads", { parse: parseUnreads }).catch(
    async () => (await bridge()?.getUnreadCounts?.()) ?? {},
  );

const fetchActivityUnread = (): Promise<number> =>
  requestJson("/api/channels/me/activity/unread", {
    parse: (answer) => activityUnreadForActorFilter(parseUnreadSummary(answer), getUserData()?.id),
  });

/** What the user has not read: by channel, and in the activity. */
export function useUnreadCounts() {
  const [channelUnreads, setChannelUnreads] = useState<Counts>({});
  const [activityUnread, setActivityUnread] = useState(0);
  /** Questions are numbered. An answer does not know of what was read since it was asked for. */
  const asked = useRef(0);
  // For each channel, the number of the latest load when it was read. If lab is read during load
  // 3, answer 3 leaves it out and answer 4 may show it again.
  const readAt = useRef(new Map<string, number>());
  const activityReadAt = useRef(0);

  useEffect(() => {
    let left = false;
    let soon: ReturnType<typeof setTimeout> | undefined;
    const ignore = () => undefined;
    const load = () => {
      // Any load also does the work of a waiting one, so the timer is dropped. Clearing `soon`
      // lets the next message set a new one.
      clearTimeout(soon);
      soon = undefined;
      const question = ++asked.current;
      fetchActivityUnread().then((count) => {
        if (!left && question > activityReadAt.current) setActivityUnread(count);
      }, ignore);
      fetchChannelUnreads().then((counts) => {
        const unread = Object.fromEntries(
          Object.entries(counts).filter(([slug]) => question > (readAt.current.get(slug) ?? 0)),
        );
        // Most answers bring nothing new, and the whole shell would be drawn for them.
        if (!left) setChannelUnreads((before) => (isSame(before, unread) ? before : unread));
      }, ignore);
    };
    load();
    const stop = pollWhileVisible(load, EVERY_MS, document);
    const stopWaiting = onLineBack(load);
    // A new message elsewhere need not wait for the next round; many at once are one reason to ask.
    const unsubscribe = bridge()?.onChannelEvent?.(({ type, slug }) => {
      if (type !== "message" || slug === channelOnScreen() || document.visibilityState !== "visible") return;
      // Messages during the wait keep the first timer, so a steady stream can't put the load off.
      soon ??= setTimeout(load, SOON_MS);
    });
    // Requests under way are not cancelled; `left` keeps their answers from being stored.
    return () => {
      left = true;
      clearTimeout(soon);
      stop();
      stopWaiting();
      unsubscribe?.();
    };
  }, []);

  useWindowEvents({
    [ACTIVITY_READ_EVENT]: () => {
      activityReadAt.current = asked.current;
      setActivityUnread(0);
    },
    [CHANNEL_UNREAD_CHANGED_EVENT]: (detail) => {
      const { slug, marked } = recordOf(detail);
      const changed = textOf(slug);
      if (!changed) return;
      // Only reading is noted. A mark as unread must not hide the answers that are on their way.
      if (marked !== true) readAt.current.set(changed, asked.current);
      setChannelUnreads((before) => applyMarkedUnreadChange(before, { slug: changed, marked: marked === true }));
    },
  });

  const markChannelRead = useCallback((slug: string) => {
    readAt.current.set(slug, asked.current);
    setChannelUnreads((before) => applyMarkedUnreadChange(before, { slug, marked: false }));
  }, []);

  return { channelUnreads, activityUnread, markChannelRead };
}
