import { hashKey, type QueryKey, useQuery } from "@tanstack/react-query";
import { useCallback, useEffect, useReducer, useRef } from "react";
import { failureText } from "../look/failure-text";
import { useLatest } from "../use-latest";
import {
  type Answer,
  cache,
  changeEntry,
  dropEntry,
  entryOf,
  entryOptions,
  loadAgain,
  refresh,
  refreshOnce,
} from "./cache";
import { type SharedQuery, sharedKey } from "./shared-query";

export interface Loaded<T> {
  /** Absent until the first answer for the choice. */
  value: T | undefined;
  /** Why the last load failed. A later answer clears it. */
  error: string | null;
  loading: boolean;
  /** Loads again. A quiet reload, for polls, shows neither that it runs nor that it failed. */
  reload: (options?: { quiet?: boolean }) => Promise<void>;
  /** Takes over what a write has changed. */
  change: (update: (value: T) => T) => void;
}

export interface LoadedOptions {
  /**
   * The agent or row that everything belongs to. Its change empties the list at once, whereas the rows of another filter
   * or page stay until the new ones are there. Without it, every change of the choice empties.
   */
  owner?: unknown;
  /** Told when a failure does not say what it is. */
  failure?: string;
}

type Load<C, T> = (choice: C, signal: AbortSignal) => Promise<T>;

const keyOf = (choice: unknown) => (choice === null || choice === undefined ? undefined : JSON.stringify(choice));
const ignore = () => undefined;

/** What a screen knows besides the cache's entry, for as long as its choice stays. */
interface Visit<T> {
  /** Names the entry where it is not shared: nobody else gets its answers, and a choice made again asks again. */
  id: number;
  choiceKey: string | undefined;
  ownerKey: string | undefined;
  /** The last rows of the owner, which stay until those of the new choice are there. */
  rows: Answer<T> | undefined;
  /** Stands while the next try runs. */
  error: string | null;
}

const loaderOf = <C, T>(load: Load<C, T> | SharedQuery<C, T>) => (typeof load === "function" ? load : load.load);

let visits = 0;

/**
 * Loads what belongs to a choice: an agent, filters, a page, an opened row. Null or undefined chooses nothing. An answer
 * counts only while its choice is still the chosen one and no later request has been answered. With a shared query in
 * place of the function, all who show the same get the same.
 */
export function useLoaded<C, T>(
  choice: C,
  load: Load<NonNullable<C>, T> | SharedQuery<NonNullable<C>, T>,
  options: LoadedOptions = {},
): Loaded<T> {
  const choiceKey = keyOf(choice);
  const ownerKey = "owner" in options ? keyOf(options.owner) : choiceKey;
  const chosen = choice !== null && choice !== undefined;
  const shared = typeof load === "function" ? null : load;

  const lastVisit = useRef<Visit<T>>(undefined);
  let visit = lastVisit.current;
  if (!visit || visit.choiceKey !== choiceKey || visit.ownerKey !== ownerKey) {
    const rows = chosen && visit?.ownerKey === ownerKey ? visit?.rows : undefined;
    visit = { id: ++visits, choiceKey, ownerKey, rows, error: null };
    lastVisit.current = visit;
  }

  const queryKey: QueryKey = shared && chosen ? sharedKey(shared, choice) : [visit.id];
  const latest = useLatest({ load, queryKey });
  const { data, error, isFetching } = useQuery(
    entryOptions(
      queryKey,
      chosen ? (signal) => loaderOf(shared ?? latest.current.load)(choice, signal) : undefined,
      shared?.keepMs,
    ),
    cache,
  );
  // Only what was loaded for the same choice outlives a failure, and nothing the session of its user.
  if (data || error || !isFetching) visit.rows = data;
  if (error) visit.error = failureText(error, options.failure);
  else if (data || !isFetching) visit.error = null;

  const freshMs = shared?.freshMs;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key is a new one with each render
  useEffect(() => {
    if (freshMs === undefined) return () => dropEntry(queryKey);
    // Another screen has loaded it before, maybe long ago.
    const entry = entryOf(queryKey);
    if (entry?.state.data !== undefined && entry.isStaleByTime(freshMs)) refreshOnce(entry).catch(ignore);
    return undefined;
  }, [hashKey(queryKey), freshMs]);

  const reload = useCallback(async ({ quiet = false } = {}) => {
    const entry = entryOf(latest.current.queryKey);
    if (entry?.meta?.load) await (quiet ? refresh(entry).catch(ignore) : loadAgain(entry));
  }, []);

  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const change = useCallback((update: (value: T) => T) => {
    const entry = entryOf(latest.current.queryKey);
    const shown = lastVisit.current;
    if (shown?.rows && entry?.state.data === undefined) {
      shown.rows = { value: update(shown.rows.value) };
      redraw();
    }
    if (entry) changeEntry(entry, update);
  }, []);

  return {
    value: visit.rows?.value,
    error: visit.error,
    loading: chosen && (isFetching || (!data && !error)),
    reload,
    change,
  };
}
