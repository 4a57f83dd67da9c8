import { newClientRequestId } from "./request-keys";

/** As long as the engine is sure to remember a key. */
const KEPT_MS = 600_000;

/** What was sent to be made and had no answer: the engine may have made it. */
const unanswered = new Map<string, { key: string; at: number }>();

/**
 * A key for something new. The browser by itself repeats a request whose connection broke, and its user one that seems
 * to have failed: by its key the engine knows what it has made already. Two equal things that are made on purpose, one
 * after the other or at once, have keys of their own.
 */
export function takeMakingKey(url: string, body: unknown): { key: string; keep: () => void } {
  const content = typeof body === "string" ? `${url} ${body}` : null;
  const known = content === null ? undefined : unanswered.get(content);
  if (content !== null) unanswered.delete(content);
  const key = known && Date.now() - known.at < KEPT_MS ? known.key : newClientRequestId();
  return {
    key,
    /** Without an answer the next try is the same one. */
    keep() {
      if (content !== null) unanswered.set(content, { key, at: Date.now() });
    },
  };
}
