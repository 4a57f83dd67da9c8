import { createIdempotentFetch, fetchLong } from "@core";

/** A retry asks for the same turn as the send that was lost, though it is told to the engine in other words. */
function turnOf(body: unknown): string {
  const { trigger: _trigger, messageId: _messageId, ...turn } = JSON.parse(String(body));
  return JSON.stringify(turn);
}

/** Sends a turn so that it runs once, however often the user has to try. */
export const fetchTurn = createIdempotentFetch((input, init) => fetchLong(String(input), init), {
  releaseOnAbort: true,
  sameIn: turnOf,
});
