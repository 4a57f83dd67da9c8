/*
 * Runs a query over all channels and keeps filter, status, hits and cursor in one state. A new
 * search and a further page both go through `ask`, which aborts the request before it and gives
 * null for an aborted one, so a late answer writes nothing. An effect starts with the filter "all"
 * on mount and whenever the query changes; from then on the caller uses `run` and `loadMore`.
 */
import { useCallback, useEffect, useRef, useState } from "react";
import { type MessageSearchOutcome, searchMessagesAcrossChannels } from "./message-search";
import { type MessageSearchHit, newSearchHits } from "./search-hit";
import { type AuthorFilter, authorTypeOf } from "./search-pane-parts";

const PAGE_SIZE = 20;

interface AllChannelsSearch {
  filter: AuthorFilter;
  status: "loading" | MessageSearchOutcome["kind"];
  hits: MessageSearchHit[];
  /** Null when there is no further page. */
  cursor: string | null;
  isLoadingMore: boolean;
  hasMoreFailed: boolean;
}

const start = (filter: AuthorFilter): AllChannelsSearch => ({
  filter,
  status: "loading",
  hits: [],
  cursor: null,
  isLoadingMore: false,
  hasMoreFailed: false,
});

/** A search over all channels. Each new search calls off the request of the one before. */
export function useAllChannelsSearch(query: string) {
  const [search, setSearch] = useState(() => start("all"));
  const running = useRef(new AbortController());

  /** Null when it was called off. */
  const ask = useCallback(
    async (filter: AuthorFilter, cursor: string | null) => {
      running.current.abort();
      const mine = new AbortController();
      running.current = mine;
      const request = { q: query, limit: PAGE_SIZE, authorType: authorTypeOf(filter), cursor };
      const outcome = await searchMessagesAcrossChannels(request, mine.signal).catch(() => null);
      // The signal is checked as well, since an answer may already have come when a newer request
      // aborts this one.
      return mine.signal.aborted ? null : outcome;
    },
    [query],
  );
  const run = useCallback(
    async (filter: AuthorFilter) => {
      // Also clears the `isLoadingMore` of a page that this search is about to call off.
      setSearch(start(filter));
      const outcome = await ask(filter, null);
      if (!outcome) return;
      const found = outcome.kind === "ok" && { hits: outcome.page.hits, cursor: outcome.page.nextCursor };
      // On failure `found` is false and spreads to nothing, so only the status changes.
      setSearch((before) => ({ ...before, status: outcome.kind, ...found }));
    },
    [ask],
  );
  useEffect(() => {
    void run("all");
    return () => running.current.abort();
  }, [run]);

  const { filter, cursor, isLoadingMore } = search;
  const loadMore = async () => {
    if (!cursor || isLoadingMore) return;
    setSearch((before) => ({ ...before, isLoadingMore: true, hasMoreFailed: false }));
    const outcome = await ask(filter, cursor);
    if (!outcome) return;
    setSearch((before) => {
      // Hits and cursor stay, so calling `loadMore` again asks for the same page.
      if (outcome.kind !== "ok") return { ...before, isLoadingMore: false, hasMoreFailed: true };
      const { hits, nextCursor } = outcome.page;
      return {
        ...before,
        isLoadingMore: false,
        hits: [...before.hits, ...newSearchHits(before.hits, hits)],
        cursor: nextCursor,
      };
    });
  };
  return { ...search, run, loadMore };
}
