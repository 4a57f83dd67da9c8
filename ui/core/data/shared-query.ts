import { CancelledError, type QueryKey } from "@tanstack/react-query";
import { type Answer, cache, changeEntry, entriesOf, entryOf, entryOptions, refreshOnce, renew } from "./cache";
import { fewAtATime } from "./few-at-a-time";

/** What several screens show: loaded once for all of them, by its name and a choice. */
export interface SharedQuery<C, T> {
  readonly name: string;
  readonly load: (choice: C, signal: AbortSignal) => Promise<T>;
  /** For how long an answer also serves those who ask later. */
  readonly freshMs: number;
  /** For how long it stands until a newer one is there, when nobody has shown it meanwhile. */
  readonly keepMs: number;
}

export function sharedQuery<C, T>(
  name: string,
  load: (choice: C, signal: AbortSignal) => Promise<T>,
  { freshMs = 0, keepMs = freshMs }: { freshMs?: number; keepMs?: number } = {},
): SharedQuery<C, T> {
  // One message may name thousands of tasks or files. All at once, their requests would stop the window.
  const inTurn = fewAtATime();
  return { name, freshMs, keepMs, load: (choice, signal) => inTurn(() => load(choice, signal), signal) };
}

/**
 * The screens that open together need one answer. The main screen stands at once when its user comes back to it, without a
 * line too.
 */
export const MAIN_SCREEN_LIST = { freshMs: 5000, keepMs: Number.POSITIVE_INFINITY };

export const sharedKey = <C, T>({ name }: SharedQuery<C, T>, choice: C): QueryKey => [name, choice];

const sharedOptions = <C, T>(query: SharedQuery<C, T>, choice: C) =>
  entryOptions(sharedKey(query, choice), (signal) => query.load(choice, signal), query.keepMs);

/** What was loaded last, if it is still kept. */
export const readShared = <C, T>(query: SharedQuery<C, T>, choice: C): T | undefined =>
  cache.getQueryData<Answer<T>>(sharedKey(query, choice))?.value;

/** For those who are no component. A sign-out rejects what the last user has asked for. */
export async function fetchShared<C, T>(query: SharedQuery<C, T>, choice: C): Promise<T> {
  const entry = entryOf(sharedKey(query, choice));
  if (entry?.state.data !== undefined && entry.isStaleByTime(query.freshMs)) {
    await refreshOnce(entry);
    if (entry.state.data === undefined) throw new CancelledError();
  }
  return (await cache.fetchQuery(sharedOptions(query, choice))).value;
}

/** Tells that this has changed: whoever shows it gets it anew, and so does the next who asks. */
export function invalidate<C, T>(query: SharedQuery<C, T>, choice?: C): void {
  for (const entry of entriesOf(choice === undefined ? [query.name] : sharedKey(query, choice))) renew(entry);
}

/** Takes over what a write has changed. */
export function changeShared<C, T>(query: SharedQuery<C, T>, choice: C, update: (value: T) => T): void {
  const entry = entryOf(sharedKey(query, choice));
  if (entry) changeEntry(entry, update);
}
