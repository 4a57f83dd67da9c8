import {
  hashKey,
  notifyManager,
  type Query,
  QueryClient,
  type QueryKey,
  queryOptions,
  skipToken,
} from "@tanstack/react-query";
import { onUserAuthCleared } from "../session";

/** What the engine has answered the signed-in user. An entry lives for as long as somebody shows it, unless told longer. */
export const cache = new QueryClient({
  defaultOptions: {
    queries: {
      gcTime: 0,
      staleTime: Number.POSITIVE_INFINITY,
      networkMode: "always",
      retry: false,
      refetchOnMount: false,
      refetchOnReconnect: false,
      refetchOnWindowFocus: false,
      // Screens draw ages as of their newest answer, also when that brings nothing new.
      structuralSharing: false,
    },
  },
});
const entries = cache.getQueryCache();

// What changes is drawn at once, as any other state of a screen, not a timer later.
notifyManager.setScheduler((tell) => tell());

/** In a record, since the cache takes undefined for no answer. */
export interface Answer<T> {
  value: T;
}

type Load<T> = (signal: AbortSignal) => Promise<T>;
export type Entry = Query;

/**
 * The requests of an entry are numbered: an answer counts only while no later request has been answered. `awaited` is the
 * last one whose screens show that it runs.
 */
interface Requests {
  sent: number;
  awaited: number;
  answered: number;
  refreshing?: Promise<void>;
  leave: AbortController;
}

const requests = new Map<string, Requests>();

function requestsOf(hash: string): Requests {
  const known = requests.get(hash) ?? { sent: 0, awaited: 0, answered: 0, leave: new AbortController() };
  requests.set(hash, known);
  return known;
}

function callOff(hash: string): void {
  requests.get(hash)?.leave.abort();
  requests.delete(hash);
}

entries.subscribe(({ type, query }) => {
  if (type === "removed") callOff(query.queryHash);
});

// The one place where the last user's data ends, with all that is still on its way. Who shows an entry now shows none.
onUserAuthCleared(() => {
  for (const entry of entries.getAll()) {
    callOff(entry.queryHash);
    entry.reset();
    if (entry.getObserversCount() === 0) entries.remove(entry);
  }
});

/** Without a way to load, nothing is. */
export const entryOptions = <T>(queryKey: QueryKey, load: Load<T> | undefined, keepMs = 0) =>
  queryOptions({
    queryKey,
    gcTime: keepMs,
    meta: { load },
    queryFn: load
      ? async (): Promise<Answer<T>> => {
          const own = requestsOf(hashKey(queryKey));
          const request = ++own.sent;
          own.awaited = request;
          try {
            return { value: await load(own.leave.signal) };
          } finally {
            own.answered = Math.max(own.answered, request);
          }
        }
      : skipToken,
  });

export const entryOf = (queryKey: QueryKey): Entry | undefined => entries.get(hashKey(queryKey));

export function dropEntry(queryKey: QueryKey): void {
  const entry = entryOf(queryKey);
  if (entry) entries.remove(entry);
}

/** Those whose key begins so. */
export const entriesOf = (queryKey: QueryKey): Entry[] => entries.findAll({ queryKey });

const ignore = () => undefined;
const isLoading = (entry: Entry) => entry.state.fetchStatus !== "idle";

/** Loads again, in place of a load that runs: that one may not know of what has happened since. */
export async function loadAgain(entry: Entry): Promise<void> {
  if (isLoading(entry)) void entry.cancel({ silent: true });
  await entry.fetch().catch(ignore);
}

/** Loads again without showing that it runs or that it failed; only who has asked for it learns of the failure. */
export function refresh(entry: Entry): Promise<void> {
  const own = requestsOf(entry.queryHash);
  const request = ++own.sent;
  const ask = async (): Promise<void> => {
    const value = await entry.meta?.load?.(own.leave.signal);
    if (own.leave.signal.aborted) return;
    // Something newer is known, or on its way: whoever waits for this answer waits for that one.
    if (request <= own.answered) return own.refreshing === running ? undefined : own.refreshing;
    own.answered = request;
    entry.setData({ value }, { manual: true });
    if (isLoading(entry) && own.awaited < request) void entry.cancel({ revert: true });
  };
  const running: Promise<void> = ask().finally(() => {
    if (own.refreshing === running) own.refreshing = undefined;
  });
  own.refreshing = running;
  return running;
}

/** The same for those who need nothing newer than what is on its way. */
export const refreshOnce = (entry: Entry): Promise<void> => requestsOf(entry.queryHash).refreshing ?? refresh(entry);

/** Asks again for all that is on screen and could not be loaded, once the engine is back. */
export function loadWhatFailed(): void {
  const failed = entries.findAll({ type: "active", predicate: ({ state }) => state.status === "error" });
  for (const entry of failed) refreshOnce(entry).catch(ignore);
}

/** What is known is no longer true, nor is what a running request may bring. */
export function renew(entry: Entry): void {
  const own = requestsOf(entry.queryHash);
  own.answered = own.sent;
  entry.invalidate();
  if (isLoading(entry)) void loadAgain(entry);
  else if (entry.getObserversCount() > 0) refresh(entry).catch(ignore);
  else entries.remove(entry);
}

/** Takes over what a write has changed. A request sent before the write may bring back what the write has removed. */
export function changeEntry<T>(entry: Entry, update: (value: T) => T): void {
  const before = cache.getQueryData<Answer<T>>(entry.queryKey);
  // Not as an answer would come: why the last load failed stands.
  if (before) entry.setState({ data: { value: update(before.value) } });
  const { sent, answered } = requestsOf(entry.queryHash);
  if (sent > answered) renew(entry);
}

declare module "@tanstack/react-query" {
  interface Register {
    queryMeta: { load?: Load<unknown> };
  }
}
