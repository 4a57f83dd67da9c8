/*
 * Holds one lasting stream per trace and pushes its events to the windows, marked with the trace's
 * id. `initExecutionStreams` must come first, since opening is refused without an address; token
 * and address are shared by all streams and read at each attempt. A stream leaves the map when it
 * ends or is closed, so a later open starts afresh.
 */
import type { OkOrError } from "../../shared/bridge";
import { endsAtSignOut } from "../boot/lifetimes";
import { type Clock, systemClock } from "../clock";
import { log } from "../egress/log";
import { pushToWindows } from "../windows/push-to-windows";
import { LastingStream, type StreamFailure } from "./exec-stream-lasting";
import { asksToReopen } from "./exec-stream-reader";

/**
 * Typed as `unknown[]` because `event.type` is unknown and `includes` would not accept it
 * otherwise.
 */
const LAST_EVENTS: unknown[] = ["execution_complete", "execution_error"];

/** Follows running traces for the pages: the host holds the token, and its streams outlive a window. */
export function createExecutionStreams(clock: Clock = systemClock) {
  // A stream that waits for a retry stays in here, so it can still be found and closed.
  const streams = new Map<string, LastingStream>();
  let token = "";
  let base = "";

  // Registers the stream but does not open it; the caller does.
  function follow(traceId: string): LastingStream {
    const pushError = (data: StreamFailure) =>
      pushToWindows("qor:execution-event", { traceId, type: "execution_error", trace_id: traceId, data });
    const stream = new LastingStream({
      clock,
      // The id is encoded so that a slash in it does not split the path: "t/1" becomes "t%2F1".
      request: () => ({ url: `${base}/api/executions/${encodeURIComponent(traceId)}/stream`, token }),
      onEvent(event) {
        // Pushed before the verdict, so the pages get the last event as well. `traceId` comes
        // after the spread and thus wins over a field of that name in the event.
        pushToWindows("qor:execution-event", { ...event, traceId });
        if (LAST_EVENTS.includes(event.type)) return "finished";
        return asksToReopen(event) ? "reopen" : "continue";
      },
      // Pages hear of a refusal and of giving up. After "finished" or "body-ended" nothing is
      // pushed; in the first case they already have the last event.
      onEnd(end) {
        streams.delete(traceId);
        if (end.kind === "refused") pushError({ error: end.error });
        if (end.kind !== "given-up") return;
        const { error, status } = end;
        if (status) log.error(`[exec-stream] ${traceId} giving up after retries (HTTP ${status})`);
        else log.error(`[exec-stream] ${traceId} error:`, error);
        pushError({ error, ...(status && { status }) });
      },
    });
    streams.set(traceId, stream);
    return stream;
  }

  return {
    /** Every later attempt uses these; a stream that is open goes on with what it has. */
    initExecutionStreams(newToken: string, newBase: string): void {
      token = newToken;
      base = newBase;
    },
    openTraceStream(traceId: unknown): OkOrError {
      if (typeof traceId !== "string" || !traceId) return { ok: false, error: "invalid traceId" };
      if (!base) return { ok: false, error: "not initialized" };
      // Opening a trace that is being read changes nothing; one that waits for its retry is tried
      // at once.
      (streams.get(traceId) ?? follow(traceId)).open();
      return { ok: true };
    },
    closeTraceStream(traceId: string): { ok: true } {
      // Closing comes before removal, since a stream dropped from the map while open would go on
      // with no way to reach it. An unknown id is accepted.
      streams.get(traceId)?.close();
      streams.delete(traceId);
      return { ok: true };
    },
    closeAllStreams(): void {
      // `close` does not call `onEnd`, so the map stays unchanged during this loop and is emptied
      // afterwards.
      for (const stream of streams.values()) stream.close();
      streams.clear();
      token = "";
    },
  };
}

export const { initExecutionStreams, openTraceStream, closeTraceStream, closeAllStreams } = createExecutionStreams();
endsAtSignOut("streams", "trace streams", closeAllStreams);
