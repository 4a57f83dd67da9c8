import { createIdempotentFetch, fetchLong } from "@core";
import { timeToSend } from "@shared/message-length";

/** A retry asks for the same turn as the send that was lost, though it is told to the engine in other words. */
function turnOf(body: unknown): string {
  const { trigger: _trigger, messageId: _messageId, ...turn } = JSON.parse(String(body));
  return JSON.stringify(turn);
}

/** The engine begins its answer at once. When nothing comes, the line is dead, and what the agent has said is asked for. */
export const BEGINS_WITHIN_MS = 15_000;

async function fetchBegun(url: string, init: RequestInit = {}): Promise<Response> {
  const late = new AbortController();
  const timer = setTimeout(() => late.abort(), BEGINS_WITHIN_MS + timeToSend(init.body));
  const signals = [late.signal, ...(init.signal ? [init.signal] : [])];
  try {
    return await fetchLong(url, { ...init, signal: AbortSignal.any(signals) });
  } catch (error) {
    // Nobody has stopped it: to its sender, this is a failure of the network.
    throw late.signal.aborted ? new TypeError("Failed to fetch", { cause: error }) : error;
  } finally {
    clearTimeout(timer);
  }
}

/** Sends a turn so that it runs once, however often the user has to try. */
export const fetchTurn = createIdempotentFetch((input, init) => fetchBegun(String(input), init), {
  releaseOnAbort: true,
  sameIn: turnOf,
});
