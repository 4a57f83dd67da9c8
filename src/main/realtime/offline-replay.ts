import type { Clock, TimerHandle } from "../clock";
import type { OfflineQueueRow } from "../store/local-store";

export interface ReplayPace {
  /** Between two frames. */
  intervalMs: number;
  /** How long a message may wait for its acknowledgement before it is sent again. */
  ackTimeoutMs: number;
  /** Sends of one message on one socket. */
  maxAttempts: number;
  /** The least wait after the engine refused a frame for coming too fast. */
  minRetryMs: number;
}

/** Slower than the engine's limit refills, so that what the user writes meanwhile gets through too. */
export const DEFAULTS: Readonly<ReplayPace> = Object.freeze({
  intervalMs: 200,
  ackTimeoutMs: 15_000,
  maxAttempts: 8,
  minRetryMs: 200,
});

export interface OfflineReplayOptions extends Clock, Partial<ReplayPace> {
  getQueue(): OfflineQueueRow[];
  remove(id: string): void;
  /** Writes a frame on the socket, and raises when it cannot. */
  transmit(frame: QueuedMessageFrame): void;
  isValidId(id: unknown): boolean;
  /** The row stays queued for the next connection. */
  onGiveUp?(id: string, reason: string): void;
}

export interface QueuedMessageFrame {
  type: "message";
  content: string;
  parentId?: string;
  clientRequestId?: string;
}

export interface OfflineReplay {
  start(): void;
  stop(): void;
  /** Takes every inbound frame; true when it settled or put off a queued message. */
  onFrame(frame: unknown): boolean;
  pendingCount(): number;
}

interface Entry {
  row: OfflineQueueRow;
  attempts: number;
  inflightUntil: number;
  notBefore: number;
}

/** Delivers what was written while a channel had no connection. Only the engine's word takes a message off the queue. */
export function createOfflineReplay(options: OfflineReplayOptions): OfflineReplay {
  const { now, setTimer, clearTimer, remove, isValidId } = options;
  const { intervalMs, ackTimeoutMs, maxAttempts, minRetryMs } = { ...DEFAULTS, ...options };
  let entries = new Map<string, Entry>();
  let timer: TimerHandle | null = null;
  let isStopped = true;
  let pausedUntil = 0;

  function schedule(ms: number): void {
    if (isStopped || timer !== null || entries.size === 0) return;
    timer = setTimer(() => {
      timer = null;
      if (!isStopped) pump();
    }, ms);
  }

  function pump(): void {
    const time = now();
    if (time < pausedUntil) {
      schedule(pausedUntil - time);
      return;
    }
    for (const [id, entry] of entries) {
      if (entry.inflightUntil > time || entry.notBefore > time) continue;
      if (entry.attempts >= maxAttempts) {
        giveUp(id, "attempts");
        continue;
      }
      entry.attempts++;
      if (isValidId(id)) deliver(entry, time + ackTimeoutMs);
      else deliverOnce(entry.row);
      break;
    }
    schedule(intervalMs);
  }

  function deliver(entry: Entry, inflightUntil: number): void {
    entry.inflightUntil = inflightUntil;
    try {
      options.transmit(frameOf(entry.row, entry.row.id));
    } catch {
      // The socket is going away, and its close ends this replay.
    }
  }

  /** Without a key no acknowledgement can name the message, so the send itself has to do. */
  function deliverOnce(row: OfflineQueueRow): void {
    entries.delete(row.id);
    try {
      options.transmit(frameOf(row));
      remove(row.id);
    } catch {
      // What could not be sent, or not be taken off the queue, is there for the next connection.
    }
  }

  function giveUp(id: string, reason: string): void {
    if (entries.delete(id)) options.onGiveUp?.(id, reason);
  }

  function onError(id: string, entry: Entry, frame: InboundFields): void {
    const reasons = [frame.code, frame.error];
    if (reasons.includes("rate_limited")) {
      const wait = Math.max(minRetryMs, Number(frame.retryAfterMs) || 0);
      entry.inflightUntil = 0;
      entry.notBefore = now() + wait;
      pausedUntil = Math.max(pausedUntil, entry.notBefore);
      schedule(wait);
    } else if (reasons.includes("idempotency_in_progress")) {
      entry.inflightUntil = 0;
      entry.notBefore = now() + ackTimeoutMs / 5;
    } else giveUp(id, String(frame.code || frame.error || "error"));
  }

  return {
    start() {
      isStopped = false;
      pausedUntil = 0;
      entries = new Map(
        options.getQueue().map((row) => [row.id, { row, attempts: 0, inflightUntil: 0, notBefore: 0 }]),
      );
      schedule(0);
    },
    stop() {
      isStopped = true;
      clearTimer(timer);
      timer = null;
    },
    onFrame(frame) {
      const fields = fieldsOf(frame);
      const id = fields.clientRequestId;
      const entry = !isStopped && typeof id === "string" && entries.get(id);
      if (!entry) return false;
      if (fields.type === "command_ack") {
        entries.delete(entry.row.id);
        remove(entry.row.id);
        return true;
      }
      if (fields.type !== "error") return false;
      onError(entry.row.id, entry, fields);
      return true;
    },
    pendingCount: () => entries.size,
  };
}

type InboundFields = Partial<Record<"type" | "clientRequestId" | "code" | "error" | "retryAfterMs", unknown>>;

function fieldsOf(frame: unknown): InboundFields {
  return typeof frame === "object" && frame !== null ? frame : {};
}

/** A top-level message has no `parentId` at all, as when it is sent live: one key must always say the same. */
function frameOf({ content, parent_id }: OfflineQueueRow, clientRequestId?: string): QueuedMessageFrame {
  return {
    type: "message",
    content,
    ...(parent_id && { parentId: parent_id }),
    ...(clientRequestId && { clientRequestId }),
  };
}
