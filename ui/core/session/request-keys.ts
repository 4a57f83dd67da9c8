import { forgetRequestKey, keepRequestKey, keptRequestKey } from "./kept-request-keys";
import { requestFingerprint } from "./request-fingerprint";

export const REQUEST_KEY_HEADER = "X-Client-Request-Id";

const randomDigits = () => Math.random().toString(36).slice(2);

/** A key by which the engine knows a request again. */
export function newClientRequestId(): string {
  return typeof crypto !== "undefined" && typeof crypto.randomUUID === "function"
    ? `qor.${crypto.randomUUID()}`
    : `qor.${Date.now().toString(36)}.${randomDigits()}${randomDigits()}`;
}

export interface RequestKeyStore {
  /** The same key as last time while the action is still open, else the one that it had before the page began, or a new one. */
  acquire(fingerprint: string, before?: string): string;
  /** A key that has already made way for another one leaves that in place. */
  release(fingerprint: string, key?: string): void;
  size(): number;
}

export interface RequestKeyStoreSettings {
  ttlMs?: number;
  max?: number;
  now?: () => number;
  generate?: () => string;
}

export function createRequestKeyStore({
  ttlMs = 600_000,
  max = 200,
  now = Date.now,
  generate = newClientRequestId,
}: RequestKeyStoreSettings = {}): RequestKeyStore {
  const entries = new Map<string, { key: string; at: number }>();
  return {
    acquire(fingerprint, before) {
      const held = entries.get(fingerprint);
      if (held && now() - held.at <= ttlMs) return held.key;
      entries.delete(fingerprint);
      const key = before ?? generate();
      entries.set(fingerprint, { key, at: now() });
      for (const oldest of entries.keys()) {
        if (entries.size <= max) break;
        entries.delete(oldest);
      }
      return key;
    },
    release(fingerprint, key) {
      if (key === undefined || entries.get(fingerprint)?.key === key) entries.delete(fingerprint);
    },
    size: () => entries.size,
  };
}

export const defaultRequestKeyStore = createRequestKeyStore();

export interface AcquiredKey {
  fingerprint: string;
  key: string;
}

export function acquireRequestKey(
  method: string | undefined,
  url: string,
  body: unknown,
  store = defaultRequestKeyStore,
): AcquiredKey | null {
  const fingerprint = requestFingerprint(method, url, body);
  return fingerprint === null ? null : { fingerprint, key: store.acquire(fingerprint) };
}

/**
 * A key for something new. The browser by itself repeats a request whose connection broke, and its user one that seems
 * to have failed, or that takes long and whose words still stand in their field: by its key the engine knows what it has
 * made already. Two equal things that are made on purpose, one after the other, have keys of their own.
 */
export function acquireMakingKey(url: string, body: unknown): AcquiredKey {
  const fingerprint = ["make", url, typeof body === "string" ? body : newClientRequestId()].join("|");
  const key = defaultRequestKeyStore.acquire(fingerprint, keptRequestKey(fingerprint));
  if (typeof body === "string") keepRequestKey(fingerprint, key);
  return { fingerprint, key };
}

export type RequestOutcome = { res: Response } | { error: unknown };

export interface ReleaseOptions {
  store?: RequestKeyStore;
  /** The caller gives an action up by aborting it. */
  releaseOnAbort?: boolean;
}

export const isAbort = (error: unknown): boolean =>
  typeof error === "object" && error !== null && "name" in error && error.name === "AbortError";

/** Whether the engine is still at work on the first request with this key. */
async function isStillRunning(response: Response): Promise<boolean> {
  // Other answers may be long streams, so their bodies are left alone.
  if (response.status !== 409) return false;
  const body: unknown = await response
    .clone()
    .json()
    .catch(() => null);
  return typeof body === "object" && body !== null && "error" in body && body.error === "idempotency_in_progress";
}

/** Gives the key up once the engine has answered for good. Without an answer the action may have been applied. */
export async function releaseRequestKey(
  acquired: AcquiredKey | null,
  outcome: RequestOutcome,
  { store = defaultRequestKeyStore, releaseOnAbort = false }: ReleaseOptions = {},
): Promise<void> {
  if (!acquired) return;
  const settled = "res" in outcome ? !(await isStillRunning(outcome.res)) : releaseOnAbort && isAbort(outcome.error);
  if (!settled) return;
  store.release(acquired.fingerprint, acquired.key);
  forgetRequestKey(acquired.fingerprint);
}
