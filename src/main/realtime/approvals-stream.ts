/*
 * Keeps at most one approvals stream and passes its events to the windows. A page's open call
 * stores token and address in `access`, which each attempt reads; events then pass a check for
 * secrets before they are pushed. Besides the engine's events, the pages get `approval_error` when
 * the stream breaks or fails for good, and `approval_stream_resumed` when they should read the
 * list again.
 */
import type { OkOrError } from "../../shared/bridge";
import { messageOf } from "../../shared/message-of";
import { endsAtSignOut } from "../boot/lifetimes";
import { type Clock, systemClock } from "../clock";
import { assertNoSecretFields } from "../egress/egress-guard";
import { log } from "../egress/log";
import { pushToWindows } from "../windows/push-to-windows";
import { LastingStream } from "./exec-stream-lasting";
import { asksToReopen, type StreamEvent } from "./exec-stream-reader";

/** Brings the approval queue to the pages as it changes. The admin token stays in the host. */
export function createApprovalsStream(clock: Clock = systemClock) {
  let stream: LastingStream | null = null;
  // Read again for each attempt, so a change here takes effect with the next connection.
  let access = { token: "", base: "" };

  // An event that fails the check is dropped and logged by its message alone; the stream goes on
  // with the next one.
  function push(event: StreamEvent): void {
    try {
      assertNoSecretFields(event, "ipc:qor:approval-event");
    } catch (error) {
      log.error("[approvals-stream] frame blocked:", messageOf(error));
      return;
    }
    pushToWindows("qor:approval-event", event);
  }
  const pushError = (data: { error: string; status?: number; retrying?: true }) =>
    push({ type: "approval_error", data });

  function follow(): LastingStream {
    /** The pages know that the stream is away and ask for the list from time to time. */
    let isDegraded = false;
    return new LastingStream({
      clock,
      request: () => ({
        url: `${access.base}/api/admin/approvals/stream`,
        token: access.token,
        guard: { authorizedBearer: "admin-token" },
      }),
      // A request to reconnect is answered here and not shown to the pages. An `approval_error`
      // from the engine is pushed first and then ends the stream without a retry.
      onEvent(event) {
        if (asksToReopen(event)) return "reopen";
        push(event);
        return event.type === "approval_error" ? "finished" : "continue";
      },
      // Runs for each piece of data, so both flags must fall after the first one. On a first
      // connection without failures neither is set and nothing is pushed.
      onData(isReopened) {
        if (isDegraded || isReopened) push({ type: "approval_stream_resumed", data: {} });
        isDegraded = false;
      },
      // Several failures in a row give one message; data must flow before another is sent.
      onInterrupted(failure) {
        if (!isDegraded) pushError({ ...failure, retrying: true });
        isDegraded = true;
      },
      // Clearing `stream` lets the next open call build a new one, with `isDegraded` false again.
      // A "finished" end pushes nothing, since the event that caused it has been pushed.
      onEnd(end) {
        stream = null;
        if (end.kind === "given-up") log.error("[approvals-stream] giving up after retries:", end.error);
        if (end.kind === "body-ended") pushError({ error: "stream ended" });
        if ("error" in end) pushError({ error: end.error, ...(end.status && { status: end.status }) });
      },
    });
  }

  return {
    openApprovalsStream(token: unknown, base: string): OkOrError {
      if (!base) return { ok: false, error: "not initialized" };
      if (typeof token !== "string" || !token) return { ok: false, error: "no admin token" };
      // A stream that waits for its retry is kept and opened at once, now with the new token.
      stream ??= follow();
      // The token may have changed since the attempt that a reopening stream would repeat.
      if (!stream.isReading) access = { token, base };
      stream.open();
      return { ok: true };
    },
    // Works with no stream open too. A closed stream does not call `onEnd`, so the pages get no
    // error.
    closeApprovalsStream(): { ok: true } {
      stream?.close();
      stream = null;
      return { ok: true };
    },
  };
}

export const { openApprovalsStream, closeApprovalsStream } = createApprovalsStream();
endsAtSignOut("streams", "approvals stream", closeApprovalsStream);
