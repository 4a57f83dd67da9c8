import { messageOf } from "../../shared/message-of";
import type { Clock, TimerHandle } from "../clock";
import {
  type EventVerdict,
  readEventStream,
  type StreamEnd,
  type StreamEvent,
  type StreamRequest,
} from "./exec-stream-reader";
import { reconnectDelay } from "./reconnect-backoff";

export const MAX_ERROR_REOPENS = 8;

/** Enough to keep many clients from returning in the same moment. */
const ORDINARY_REOPEN = { baseMs: 250, capMs: 250, minMs: 0 };

export interface StreamFailure {
  error: string;
  /** The engine's answer, when there was one. */
  status?: number;
}

export type StreamOutcome =
  { kind: "finished" | "body-ended" } | { kind: "refused" | "given-up"; error: string; status?: number };

export interface LastingStreamOptions {
  clock: Clock;
  /** Asked before each attempt, so that a reopened stream carries the token of that moment. */
  request(): StreamRequest;
  onEvent(event: StreamEvent): EventVerdict;
  /** Data flows; `isReopened` with the first data after the engine had asked for a new connection. */
  onData?(isReopened: boolean): void;
  /** The stream is away for now and will be tried again. */
  onInterrupted?(failure: StreamFailure): void;
  /** The stream has ended and stays closed; without a failure it ended as it should. Not called after `close`. */
  onEnd(end: StreamOutcome): void;
}

/** One stream of server-sent events that is opened again whenever it breaks, until its end or until nothing helps. */
export class LastingStream {
  private reader: AbortController | null = null;
  private reopenTimer: TimerHandle | null = null;
  /** Attempts in a row that brought no data. */
  private failures = 0;
  private isReopening = false;

  constructor(private readonly options: LastingStreamOptions) {}

  get isReading(): boolean {
    return this.reader !== null;
  }

  /** Nothing happens while it is being read. */
  open(): void {
    if (this.reader) return;
    this.cancelReopen();
    this.reader = new AbortController();
    void this.read(this.reader);
  }

  close(): void {
    this.cancelReopen();
    this.reader?.abort();
    this.reader = null;
    this.failures = 0;
    this.isReopening = false;
  }

  private async read(reader: AbortController): Promise<void> {
    const { request, onEvent, onData } = this.options;
    const isCurrent = () => this.reader === reader;
    const listener = {
      onData: () => {
        if (!isCurrent()) return;
        this.failures = 0;
        onData?.(this.isReopening);
        this.isReopening = false;
      },
      // A closed stream may still hold a piece that had been read.
      onEvent: (event: StreamEvent): EventVerdict => (isCurrent() ? onEvent(event) : "finished"),
    };
    let end: StreamEnd | StreamFailure;
    try {
      end = await readEventStream(request(), listener, reader.signal);
    } catch (error) {
      end = { error: messageOf(error) };
    }
    if (!isCurrent()) return;
    this.reader = null;
    this.onAttemptEnded(end);
  }

  private onAttemptEnded(end: StreamEnd | StreamFailure): void {
    const { onEnd } = this.options;
    if ("error" in end) this.retry(end, null);
    else if (end.kind === "busy") this.retry(answered(end.status), end.retryAfterMs);
    else if (end.kind === "refused") onEnd({ kind: "refused", ...answered(end.status) });
    else if (end.kind !== "reopen") onEnd({ kind: end.kind });
    else {
      this.isReopening = true;
      this.reopenAfter(reconnectDelay(0, ORDINARY_REOPEN));
    }
  }

  private retry(failure: StreamFailure, retryAfterMs: number | null): void {
    const { onEnd, onInterrupted } = this.options;
    if (this.failures >= MAX_ERROR_REOPENS) {
      this.failures = 0;
      onEnd({ kind: "given-up", ...failure });
      return;
    }
    this.reopenAfter(reconnectDelay(this.failures, { retryAfterMs }));
    this.failures++;
    onInterrupted?.(failure);
  }

  private reopenAfter(ms: number): void {
    this.reopenTimer = this.options.clock.setTimer(() => this.open(), ms);
  }

  private cancelReopen(): void {
    this.options.clock.clearTimer(this.reopenTimer);
    this.reopenTimer = null;
  }
}

const answered = (status: number): StreamFailure => ({ error: `HTTP ${status}`, status });
