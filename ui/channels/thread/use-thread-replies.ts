/*
 * Gathers the replies of one thread from two sources: pages that are fetched and messages that
 * come in live. The newest page is loaded by `useLoaded` and copied into `known`, where
 * `loadEarlier` puts older pages before it. Live messages never enter `known`: they join the
 * fetched ones, with reactions, edits and deletions, in the memo at the end.
 */
import { requestJson, safePath, useLatest, useLoaded } from "@core";
import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { type ChannelMessage, deletedMeanwhile, parseMessageHistory } from "../record";
import {
  type LoadedReplies,
  liveReplies,
  type MessageNews,
  mergeThreadReplies,
  REPLIES_PAGE,
  withEarlierReplies,
  withNewestReplies,
} from "./thread-replies";

export interface ThreadRepliesOptions extends MessageNews {
  slug: string;
  rootId: string;
  live: ChannelMessage[];
  /** Another number loads the replies again, while those that are there stay. */
  version: number;
  /** Told of replies that were deleted while frames were missed. */
  onDeleted: (ids: readonly string[]) => void;
}

interface Thread {
  slug: string;
  rootId: string;
}

const repliesPath = ({ slug, rootId }: Thread) =>
  safePath`/api/channels/${slug}/messages?parentId=${rootId}&limit=${REPLIES_PAGE}`;

/**
 * One shared array: a new `[]` in each render would differ from `known.newest` each time and set
 * the state without end.
 */
const NO_REPLIES: ChannelMessage[] = [];

export function useThreadReplies({ slug, rootId, live, version, onDeleted, ...news }: ThreadRepliesOptions) {
  const { reactionsByMessage, editsByMessage, deletedIds } = news;
  const latest = useLatest(live);
  const loaded = useLoaded({ slug, rootId }, async (thread, signal) => {
    // Noted before the request, so a reply that arrives while it runs isn't taken for a deleted
    // one when the answer lacks it.
    const whenAsked = liveReplies(latest.current, rootId);
    const failure = "Could not load the replies.";
    const messages = await requestJson(repliesPath(thread), { signal, failure, parse: parseMessageHistory });
    // Only a page that isn't full proves the start. A thread of exactly `REPLIES_PAGE` replies
    // still counts as having earlier ones.
    const reachesStart = messages.length < REPLIES_PAGE;
    onDeleted(deletedMeanwhile(whenAsked, { messages, reachesStart, reachesEnd: true }));
    return messages;
  });
  const { value: newest = NO_REPLIES, reload } = loaded;
  const [known, setKnown] = useState<LoadedReplies & { newest: ChannelMessage[] }>({
    newest: NO_REPLIES,
    replies: NO_REPLIES,
    reachesStart: true,
  });
  // Set while rendering, so React renders again before anything with the old page is painted. The
  // new state holds `newest`, which ends the repetition.
  if (known.newest !== newest) setKnown({ newest, ...withNewestReplies(known, newest) });
  const { replies: fetched, reachesStart } = known;
  /** The reply that earlier ones are missing before. */
  const missingBefore = reachesStart ? undefined : fetched.find(({ id }) => !deletedIds.has(id))?.id;

  /** As far back as one reply, where one is given. */
  const loadEarlier = useCallback(
    async (soughtId?: string, signal?: AbortSignal) => {
      if (!missingBefore) return false;
      const pages: [ChannelMessage[], string][] = [];
      // Each round asks around the first reply of the page before and so gets further back.
      for (let around = missingBefore; ; ) {
        const path = repliesPath({ slug, rootId }) + safePath`&around=${around}`;
        const page = await requestJson(path, { signal, parse: parseMessageHistory });
        pages.push([page, around]);
        const [first] = page;
        // Without a sought reply one page is enough. An empty page, or one that begins with the
        // reply it was asked around, can't lead further back.
        if (!soughtId || !first || first.id === around || page.some(({ id }) => id === soughtId)) break;
        around = first.id;
      }
      // Put in only after the last request, so a failure changes nothing. The function form builds
      // on the state of that moment, which may have a newer page by then.
      setKnown((before) => ({
        ...before,
        ...pages.reduce<LoadedReplies>((all, [page, around]) => withEarlierReplies(all, page, around), before),
      }));
      return true;
    },
    [slug, rootId, missingBefore],
  );

  const knownVersion = useRef(version);
  useEffect(() => {
    // On the first run both numbers are equal, so mounting doesn't load twice.
    if (knownVersion.current !== version) void reload({ quiet: true });
    knownVersion.current = version;
  }, [version, reload]);

  const seenLive = useRef(new Set<string>());
  useEffect(() => {
    for (const reply of liveReplies(live, rootId)) seenLive.current.add(reply.id);
  }, [live, rootId]);

  const replies = useMemo(
    () =>
      mergeThreadReplies({
        rootId,
        fetched,
        live,
        reactionsByMessage,
        editsByMessage,
        deletedIds,
        seenLive: seenLive.current,
      }),
    [rootId, fetched, live, reactionsByMessage, editsByMessage, deletedIds],
  );
  return { replies, missingBefore, loadEarlier, loading: loaded.loading, error: loaded.error, reload };
}
