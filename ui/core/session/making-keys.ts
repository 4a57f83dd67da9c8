import { newClientRequestId } from "./request-keys";

/** As long as the engine is sure to remember a key. */
const KEPT_MS = 600_000;

/** What was sent to be made and has no answer: the engine may have made it, or may be about to. */
const unanswered = new Map<string, { key: string; at: number }>();

/**
 * A key for something new. The browser by itself repeats a request whose connection broke, and its user one that seems
 * to have failed, or that takes long and whose words still stand in their field: by its key the engine knows what it has
 * made already. Two equal things that are made on purpose, one after the other, have keys of their own.
 */
export function takeMakingKey(url: string, body: unknown): { key: string; settle: () => void } {
  if (typeof body !== "string") return { key: newClientRequestId(), settle: () => undefined };
  const content = `${url} ${body}`;
  const known = unanswered.get(content);
  const making = known && Date.now() - known.at < KEPT_MS ? known : { key: newClientRequestId(), at: Date.now() };
  unanswered.set(content, making);
  return {
    key: making.key,
    /** The engine has answered: the next one is another one. */
    settle() {
      if (unanswered.get(content) === making) unanswered.delete(content);
    },
  };
}
