import { useCallback, useEffect, useRef, useState } from "react";
import { reasonOf } from "./status-error";

export interface ListPage<T> {
  items: readonly T[];
  /** Where the next page begins; null on the last. */
  next: string | null;
}

interface PagesState<T> extends ListPage<T> {
  loading: boolean;
  loadingMore: boolean;
  /** Why the first page is missing. */
  error: string | null;
  /** Why a further page is missing. */
  moreError: string | null;
}

export interface Pages<T> extends PagesState<T> {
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

export function appendUniqueById<T extends { id: string }>(list: readonly T[], more: readonly T[]): T[] {
  const known = new Set(list.map(({ id }) => id));
  return [...list, ...more.filter(({ id }) => !known.has(id) && known.add(id))];
}

/** A list that comes in pages. Only the latest first page changes it, and what follows on that page. */
export function usePages<Q, T extends { id: string }>(query: Q, options: PagesOptions<Q, T>): Pages<T> {
  const [state, setState] = useState<PagesState<T>>({
    items: [],
    next: null,
    loading: true,
    loadingMore: false,
    error: null,
    moreError: null,
  });
  const latest = useRef({ query, options, state });
  latest.current = { query, options, state };
  const request = useRef(0);
  const waiting = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isLoadingMore = useRef(false);

  const reload = useCallback(async () => {
    clearTimeout(waiting.current);
    const number = ++request.current;
    isLoadingMore.current = false;
    const { query: asked, options: how } = latest.current;
    const settle = (result: Pick<PagesState<T>, "items" | "next" | "error">) => {
      if (number === request.current) setState((before) => ({ ...before, ...result, loading: false }));
    };
    setState((before) => ({ ...before, loading: true, loadingMore: false, error: null, moreError: null }));
    try {
      settle({ ...(await how.load(asked, null)), error: null });
    } catch (failure) {
      settle({ items: [], next: null, error: reasonOf(failure, how.failure) });
    }
  }, []);

  const loadMore = useCallback(async () => {
    const { query: asked, options: how, state: shown } = latest.current;
    if (shown.next === null || shown.loading || isLoadingMore.current) return;
    isLoadingMore.current = true;
    const number = request.current;
    const settle = (change: (before: PagesState<T>) => Partial<PagesState<T>>) => {
      if (number !== request.current) return;
      isLoadingMore.current = false;
      setState((before) => ({ ...before, ...change(before), loadingMore: false }));
    };
    setState((before) => ({ ...before, loadingMore: true, moreError: null }));
    try {
      const { items, next } = await how.load(asked, shown.next);
      // A page that leads to itself would be asked for without end.
      settle((before) => ({
        items: appendUniqueById(before.items, items),
        next: next === shown.next ? null : next,
      }));
    } catch (failure) {
      settle(() => ({ moreError: reasonOf(failure, how.moreFailure ?? how.failure) }));
    }
  }, []);

  const queryKey = JSON.stringify(query);
  const delay = options.delay ?? 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed query is the reason to load
  useEffect(() => {
    if (delay > 0) waiting.current = setTimeout(() => void reload(), delay);
    else void reload();
    return () => clearTimeout(waiting.current);
  }, [queryKey, reload]);
  useEffect(
    () => () => {
      request.current += 1;
    },
    [],
  );

  // Nothing on this page, though there is another: the list is not empty yet.
  const isGap = state.items.length === 0 && state.next !== null && !state.loading && !state.moreError;
  useEffect(() => {
    if (isGap) void loadMore();
  }, [isGap, loadMore]);

  const change = useCallback(
    (update: (items: readonly T[]) => readonly T[]) =>
      setState((before) => ({ ...before, items: update(before.items) })),
    [],
  );
  const clearMoreError = useCallback(() => setState((before) => ({ ...before, moreError: null })), []);

  return { ...state, hasMore: state.next !== null && !state.loading, reload, loadMore, change, clearMoreError };
}
