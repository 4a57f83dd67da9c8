import { useCallback, useEffect, useRef, useState } from "react";
import { failureText } from "../look/failure-text";
import { useLatest } from "../use-latest";
import { useLoaded } from "./use-loaded";
import { useLooksAgain } from "./use-looks-again";

export interface ListPage<T> {
  items: readonly T[];
  /** Where the next page begins; null on the last. */
  next: string | null;
}

export interface Pages<T> extends ListPage<T> {
  loading: boolean;
  loadingMore: boolean;
  /** Why the first page is missing. */
  error: string | null;
  /** Why a further page is missing. */
  moreError: string | null;
  /** Loads the first page at once, also while a search waits for more letters. */
  reload: () => Promise<void>;
  loadMore: () => Promise<void>;
  /** Whether to offer it: the cursor of a list that is about to be replaced leads nowhere. */
  hasMore: boolean;
  change: (update: (items: readonly T[]) => readonly T[]) => void;
  clearMoreError: () => void;
}

export interface PagesOptions<Q, T> {
  load: (query: Q, cursor: string | null) => Promise<ListPage<T>>;
  /** Told when a failure does not say what it is. */
  failure: string;
  moreFailure?: string;
  /** How long a changed query waits for the next change. */
  delay?: number;
}

const NONE: readonly never[] = [];

export function appendUniqueById<T extends { id: string }>(list: readonly T[], more: readonly T[]): T[] {
  const known = new Set(list.map(({ id }) => id));
  return [...list, ...more.filter(({ id }) => !known.has(id) && known.add(id))];
}

/** The query once nobody types any more, and the way not to wait for that. Undefined while the first one waits. */
function useSettled<Q>(query: Q, delay: number): [Q | undefined, () => void] {
  const [settled, settle] = useState<{ query: Q } | undefined>(delay > 0 ? undefined : { query });
  const latest = useLatest(query);
  const settleNow = useCallback(() => settle({ query: latest.current }), []);
  const queryKey = JSON.stringify(query);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a changed query waits
  useEffect(() => {
    if (delay === 0) return settleNow();
    const timer = setTimeout(settleNow, delay);
    return () => clearTimeout(timer);
  }, [queryKey, settleNow]);
  return [delay > 0 ? settled?.query : query, settleNow];
}

/** How the further pages of a list stand. */
interface More {
  /** The number of the first page that they follow on. */
  after: number;
  loading: boolean;
  error: string | null;
}

/** A list that comes in pages. Only the latest first page changes it, and what follows on that page. */
export function usePages<Q, T extends { id: string }>(query: Q, options: PagesOptions<Q, T>): Pages<T> {
  const [settled, settleNow] = useSettled(query, options.delay ?? 0);
  const firstPages = useRef(0);
  const { value, error, loading, reload, change } = useLoaded(
    settled,
    (asked) => {
      firstPages.current += 1;
      return options.load(asked, null);
    },
    { owner: "list", failure: options.failure },
  );
  const isLoading = loading || settled === undefined;
  const { items, next } = value && !error ? value : { items: NONE, next: null };

  const [more, setMore] = useState<More | null>(null);
  const { loading: loadingMore, error: moreError } =
    more?.after === firstPages.current ? more : { loading: false, error: null };

  const latest = useLatest({ query, settled, options, next, isLoading });
  const running = useRef<number>(undefined);
  /** The first page that was read on from. */
  const readOn = useRef<number>(undefined);

  const loadMore = useCallback(async () => {
    const { settled: asked, options: how, next: cursor, isLoading: isReplaced } = latest.current;
    const after = firstPages.current;
    if (asked === undefined || cursor === null || isReplaced || running.current === after) return;
    running.current = after;
    setMore({ after, loading: true, error: null });
    let failed: string | null = null;
    try {
      const page = await how.load(asked, cursor);
      if (after !== firstPages.current) return;
      readOn.current = after;
      change((before) => ({
        items: appendUniqueById(before.items, page.items),
        // A page that leads to itself would be asked for without end.
        next: page.next === cursor ? null : page.next,
      }));
    } catch (failure) {
      failed = failureText(failure, how.moreFailure ?? how.failure);
    }
    if (after !== firstPages.current) return;
    running.current = undefined;
    setMore({ after, loading: false, error: failed });
  }, [change]);

  useLooksAgain(() => {
    const { current: first } = firstPages;
    // Further pages would go from under their reader.
    if (!isLoading && running.current !== first && readOn.current !== first) void reload({ quiet: true });
  });

  // Nothing on this page, though there is another: the list is not empty yet.
  const isGap = items.length === 0 && next !== null && !isLoading && !loadingMore && !moreError;
  useEffect(() => {
    if (isGap) void loadMore();
  }, [isGap, loadMore]);

  return {
    items,
    next,
    loading: isLoading,
    loadingMore,
    error: isLoading ? null : error,
    moreError,
    hasMore: next !== null && !isLoading,
    reload: useCallback(async () => {
      const { query: wanted, settled: asked } = latest.current;
      if (JSON.stringify(wanted) === JSON.stringify(asked)) await reload();
      else settleNow();
    }, [reload, settleNow]),
    loadMore,
    change: useCallback((update) => change((before) => ({ ...before, items: update(before.items) })), [change]),
    clearMoreError: useCallback(() => setMore((before) => before && { ...before, error: null }), []),
  };
}
