/*
 * Keeps the keys of requests in one JSON record, by fingerprint, so that they outlive the page.
 * Every reading leaves out entries older than ten minutes, and every write builds on such a
 * reading, so old ones leave the storage with the next write.
 */
import { localStore } from "./page-storage";
import { recordOf } from "./record-of";
import { readStoredJson, writeStoredJson } from "./stored-json";

const KEPT = "qor:being-made";
const KEPT_MS = 600_000;
const MOST = 20;
/** Of the words that a request goes by. */
const LONGEST = 10_000;

function readKeys(): [fingerprint: string, kept: Record<string, unknown>][] {
  const isOpen = ([, { at }]: [string, Record<string, unknown>]) =>
    typeof at === "number" && Date.now() - at <= KEPT_MS;
  return Object.entries(recordOf(readStoredJson(KEPT)))
    .map(([fingerprint, kept]): [string, Record<string, unknown>] => [fingerprint, recordOf(kept)])
    .filter(isOpen);
}

/** The key of a request that had no answer when the page ended: its words may still stand in their field. */
export function keptRequestKey(fingerprint: string): string | undefined {
  const key = readKeys().find(([name]) => name === fingerprint)?.[1]["key"];
  return typeof key === "string" ? key : undefined;
}

export function keepRequestKey(fingerprint: string, key: string): void {
  // The same key again changes nothing, so its time still counts from the first keeping.
  if (fingerprint.length > LONGEST || keptRequestKey(fingerprint) === key) return;
  const others = readKeys().filter(([name]) => name !== fingerprint);
  // The new entry goes last, so the cut to twenty can't drop it.
  writeStoredJson(KEPT, Object.fromEntries([...others, [fingerprint, { key, at: Date.now() }]].slice(-MOST)));
}

export function forgetRequestKey(fingerprint: string): void {
  const keys = readKeys();
  const others = keys.filter(([name]) => name !== fingerprint);
  if (others.length === keys.length) return;
  if (others.length > 0) writeStoredJson(KEPT, Object.fromEntries(others));
  else localStore.set(KEPT, null);
}
