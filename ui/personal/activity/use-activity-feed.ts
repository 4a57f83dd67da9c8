/*
 * Loads the activity list and its unread counts, keeps both fresh and marks activity as read once
 * it has been shown. The request path is built from the filters and identifies the list: a new
 * path starts a new list, and late answers for an old path are dropped. The unread summary is
 * fetched on opening, and mark-read is sent only after it has arrived, so the view still knows
 * what was new. A personal feed filters by tab and actor, polls and marks itself as read; a
 * channel's feed filters by type and waits for markAllRead.
 */
import { getUserData, recordOf, requestJson, useLoaded, useVisibleInterval, useWindowEvents, useWrites } from "@core";
import { useEffect, useRef, useState } from "react";
import { type ActivityList, addNewActivities, appendPage, EMPTY_LIST, renewFirstPage } from "./activity-list";
import { activityPlace } from "./activity-place";
import { type ActivityRecord, parseActivityPage } from "./activity-record";
import { handleOf, isInTab, type Reader } from "./activity-rules";
import type { ActivityTab } from "./activity-types";
import {
  ACTIVITY_READ_EVENT,
  type ActivityUnreadSummary,
  type ActorFilter,
  actorFilterSupported,
  actorQueryParam,
  clearUnreadSummary,
  hidesMention,
  matchesActorFilter,
  parseUnreadSummary,
  readActorFilter,
  storeActorFilter,
  unreadForActorFilter,
} from "./actor-filter";

const PAGE_SIZE = 50;
const EVERY_MS = 30_000;
/**
 * Stands in when the engine names no last visit, so that every later time counts as new. It also
 * keeps the watermark non-null, which lookAgain takes as the sign that the summary has arrived.
 */
const BEFORE_ALL = "1970-01-01T00:00:00.000Z";

export interface ActivityFeedOptions {
  channelSlug: string;
  isPersonal: boolean;
  initialTab?: ActivityTab;
  newActivities?: readonly ActivityRecord[];
}

/**
 * Needs "offset=0" in the path as built below: for offset 50 it becomes "offset=50". The rest of
 * the path is kept, so all pages share the same filters.
 */
const fetchPage = (path: string, offset: number, signal?: AbortSignal) =>
  requestJson(path.replace("offset=0", `offset=${offset}`), { signal, parse: parseActivityPage });

const fetchUnread = (base: string, signal?: AbortSignal) =>
  requestJson(`${base}/unread`, { signal, parse: parseUnreadSummary });

const tellRead = () => window.dispatchEvent(new CustomEvent(ACTIVITY_READ_EVENT));

const readerOf = (): Reader => {
  const user = getUserData();
  return { id: user?.id, handle: handleOf(user?.name) };
};

/** What happened around the user, or in one channel, with what is new in it. */
export function useActivityFeed({ channelSlug, isPersonal, initialTab = "all", newActivities }: ActivityFeedOptions) {
  const userId = getUserData()?.id;
  // A personal feed reopens on the tab it was left on; a channel's feed starts from initialTab and
  // does not touch the stored place.
  const [tab, setTab] = useState<ActivityTab>(() => (isPersonal && activityPlace.getState().tab) || initialTab);
  useEffect(() => {
    if (isPersonal) activityPlace.setState({ tab });
  }, [isPersonal, tab]);
  const [types, setTypes] = useState<readonly string[]>([]);
  const [unreadOnly, setUnreadOnly] = useState(false);
  const [actor, setActor] = useState<ActorFilter>(() => (isPersonal ? readActorFilter(userId) : "all"));
  const [summary, setSummary] = useState<ActivityUnreadSummary | null>(null);
  const [watermark, setWatermark] = useState<string | null>(null);
  const [channelUnread, setChannelUnread] = useState(0);
  const [loadingMore, setLoadingMore] = useState(false);
  const [moreError, setMoreError] = useState<string | null>(null);
  const writes = useWrites();

  const base = `/api/channels/${isPersonal ? "me" : channelSlug}/activity`;
  // False until the summary is there. A remembered actor other than "all" therefore joins the path
  // only then, and the list is loaded again.
  const supported = isPersonal && actorFilterSupported(summary);
  // Gives false for a channel without chosen types, which the path turns into an empty string.
  const narrowed = isPersonal
    ? `${tab === "all" ? "" : `&tab=${tab}`}${actorQueryParam(actor, supported)}`
    : types.length > 0 && `&types=${types.join()}`;
  const path = `${base}?limit=${PAGE_SIZE}&offset=0${narrowed || ""}`;

  // Lets asynchronous code see the path and list of the latest render, where its own closure would
  // hold older ones.
  const shown = useRef<{ path: string; list: ActivityList }>({ path, list: EMPTY_LIST });
  const newest = useRef<string | undefined>(undefined);
  const loaded = useLoaded(path, async (asked, signal) => {
    const page = await fetchPage(asked, 0, signal);
    newest.current = page.activities[0]?.id;
    // The same path keeps the pages already loaded and renews the first; another path must not
    // inherit records from the list before.
    return renewFirstPage(shown.current.path === asked ? shown.current.list : EMPTY_LIST, page);
  });
  const { value: list = EMPTY_LIST, reload, change } = loaded;
  // Set during every render, so a reload or loadMore that finishes later compares itself with what
  // is on the screen now.
  shown.current = { path, list };

  const readTo = useRef<string | undefined>(undefined);
  const lookAgain = async () => {
    // Must finish first, because the loader sets newest.current, which the next steps compare.
    await reload({ quiet: true });
    // Another filter shows what this one hides.
    const top = `${actor} ${newest.current}`;
    // Nothing is marked before the first summary has arrived, while the window lacks the focus, or
    // when the same newest record was already handled under this filter.
    if (!watermark || !document.hasFocus() || top === readTo.current) return;
    // It came before its reader's eyes: the rail would count it until they open the activity anew.
    readTo.current = top;
    try {
      // The summary in state dates from the opening, so a fresh one is fetched to see whether this
      // filter hides a mention.
      if (actor !== "all" && hidesMention(await fetchUnread(base), actor)) return;
      await requestJson(`${base}/mark-read`, { method: "POST" });
      tellRead();
    } catch {
      // Forgets the attempt, so the next interval or focus tries again.
      readTo.current = undefined;
    }
  };
  useVisibleInterval(() => void lookAgain(), EVERY_MS, isPersonal);
  useWindowEvents({ focus: () => isPersonal && void lookAgain() });

  useEffect(() => {
    // Cancels the request when the channel changes or the view closes; the aborted checks below
    // keep a late answer from setting state.
    const leave = new AbortController();
    const { signal } = leave;
    const open = async () => {
      if (!isPersonal) {
        // For a channel a bare number is wanted, and any other answer leaves the count at 0.
        const unread = await requestJson(`${base}/unread`, { signal, parse: (answer) => recordOf(answer)["unread"] });
        if (!signal.aborted && typeof unread === "number") setChannelUnread(unread);
        return;
      }
      const answer = await fetchUnread(base, signal);
      if (signal.aborted) return;
      setSummary(answer);
      setWatermark(answer.lastReadAt ?? BEFORE_ALL);
    };
    // Without the counts the list itself is still worth showing.
    open().catch(() => undefined);
    return () => leave.abort();
  }, [isPersonal, base]);

  // What was not counted as new must not count as read.
  const isSeen = summary !== null && !hidesMention(summary, actor);
  // Runs when isSeen turns true: after the summary arrives, or later when the user moves from a
  // filter that hides a mention to one that shows it.
  useEffect(() => {
    if (isSeen) requestJson(`${base}/mark-read`, { method: "POST" }).then(tellRead, () => undefined);
  }, [isSeen, base]);

  useEffect(() => {
    // Runs again for each new array, and adds its full length to the unread count. The caller must
    // therefore keep passing the same array until there is something new.
    if (!newActivities?.length) return;
    change((before) => addNewActivities(before, newActivities));
    setChannelUnread((before) => before + newActivities.length);
  }, [newActivities, change]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what failed belongs to the list before
  useEffect(() => {
    // A loadMore for the old path does not clear its own flag once the path has changed, so it is
    // cleared here; otherwise the new list could not load more.
    setLoadingMore(false);
    setMoreError(null);
  }, [path]);

  const loadMore = async () => {
    if (loadingMore) return;
    const isCurrent = () => shown.current.path === path;
    setLoadingMore(true);
    setMoreError(null);
    try {
      // The offset is the list's delivered count and not the number of records held, which also
      // grows through live additions.
      const page = await fetchPage(path, list.delivered);
      if (isCurrent()) change((before) => appendPage(before, page));
    } catch (failure) {
      if (isCurrent()) setMoreError(failure instanceof Error ? failure.message : null);
    }
    if (isCurrent()) setLoadingMore(false);
  };

  // Clears the numbers only after the engine has accepted. The watermark stays, so the filter for
  // unread entries still shows what came since the last visit.
  const markAllRead = () =>
    writes.write("mark-read", () =>
      requestJson(`${base}/mark-read`, { method: "POST", failure: "Could not mark all as read." }).then(() => {
        setChannelUnread(0);
        setSummary((before) => before && clearUnreadSummary(before));
        if (isPersonal) tellRead();
      }),
    );

  const counts = unreadForActorFilter(summary, actor);
  const reader = readerOf();
  // Category counts are taken as the sign that the engine sorts by tab, so isInTab is asked only
  // without them. The actor is tested only where supported, and unreadOnly hides nothing until
  // there is a watermark.
  const isDisplayed = (record: ActivityRecord) =>
    (counts.byCategory !== undefined || isInTab(record, tab, reader)) &&
    (!supported || matchesActorFilter(record, actor)) &&
    (!unreadOnly || !watermark || record.createdAt > watermark);

  return {
    tab,
    setTab,
    types,
    setTypes,
    unreadOnly,
    setUnreadOnly,
    actor,
    // Stored as well as set, because activityUnreadForActorFilter reads the choice from storage
    // and not from this state.
    chooseActor(filter: ActorFilter) {
      setActor(filter);
      storeActorFilter(userId, filter);
    },
    actorFilterSupported: supported,
    summary,
    watermark,
    loaded,
    total: list.total,
    records: isPersonal ? list.records.filter(isDisplayed) : list.records,
    hasMore: list.hasMore,
    loadMore: () => void loadMore(),
    loadingMore,
    moreError,
    unread: isPersonal ? counts.unread + channelUnread : channelUnread,
    tabCounts: counts.byCategory,
    markAllRead: () => void markAllRead(),
    markError: writes.error,
    reader,
  };
}

/**
 * Derived from the hook, so a field added to its result is typed for components without a second
 * declaration.
 */
export type ActivityFeedModel = ReturnType<typeof useActivityFeed>;
