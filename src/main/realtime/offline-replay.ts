import { timeToSend } from "../../shared/message-length";
import type { Clock, TimerHandle } from "../clock";
import type { OfflineQueueRow } from "../store/local-store";

export interface ReplayPace {
  /** Between two frames. */
  intervalMs: number;
  /** How long a short message may wait for its acknowledgement before it is sent again. */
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
  /**
   * Uploads the pictures of a message. Gives it as it can be sent, or null when nothing is left to send. It raises when
   * they don't get through although the engine is there, and is then asked again some times.
   */
  upload?(row: OfflineQueueRow): Promise<OfflineQueueRow | null>;
  /** The row stays queued: after "attempts" for the next connection, after "uploads" or the engine's reason for its author. */
  onGiveUp?(id: string, reason: string): void;
  /** Why the engine has refused a message, as it says it. */
  onRefusal?(id: string, text: string): void;
}

/** For how many tries in vain a message holds up those that were written after it. */
const TRIES_HOLDING_UP = 2;

/** In bytes a millisecond: on a usual line pictures arrive before what was written after them. */
const USUAL_LINE = 50;

export interface QueuedMessageFrame {
  type: "message";
  content: string;
  parentId?: string;
  alsoSendToChannel?: true;
  clientRequestId?: string;
}

export interface OfflineReplay {
  start(): void;
  /** Takes what was written since: it goes out at once, or after what waits already. */
  add(row: OfflineQueueRow): void;
  drop(id: string): void;
  /** It stays queued, but this socket no longer sends it. */
  hasGivenUp(id: string): boolean;
  stop(): void;
  /** Takes every inbound frame; true when it settled or put off a queued message. */
  onFrame(frame: unknown): boolean;
  pendingCount(): number;
}

interface Entry {
  row: OfflineQueueRow;
  attempts: number;
  /** Sends that were never answered, or uploads that did not get through. */
  inVain: number;
  inflightUntil: number;
  notBefore: number;
  /** By then what was written after it goes out, and an upload that fails is the last one. */
  holdsUpUntil: number;
}

const entryOf = (row: OfflineQueueRow): Entry => ({
  row,
  attempts: 0,
  inVain: 0,
  inflightUntil: 0,
  notBefore: 0,
  holdsUpUntil: Number.POSITIVE_INFINITY,
});

/**
 * Delivers what the user has written in a channel, in the order of writing: the next message leaves when the engine has
 * answered the one before. Only the engine's word takes a message off the queue.
 */
export function createOfflineReplay(options: OfflineReplayOptions): OfflineReplay {
  const { now, setTimer, clearTimer, remove, isValidId } = options;
  const { intervalMs, ackTimeoutMs, maxAttempts, minRetryMs } = { ...DEFAULTS, ...options };
  let entries = new Map<string, Entry>();
  const givenUp = new Set<string>();
  let timer: TimerHandle | null = null;
  let isStopped = true;
  let pausedUntil = 0;
  let justRefused: string | null = null;
  /** What was missed comes in until then at least, and the engine's answers behind it. */
  let catchesUpUntil = 0;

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
      if (entry.inflightUntil > time || entry.notBefore > time) {
        if (entry.inVain < TRIES_HOLDING_UP && time < entry.holdsUpUntil) break;
        continue;
      }
      if (entry.inflightUntil > 0) {
        entry.inflightUntil = 0;
        entry.inVain++;
      }
      if (entry.attempts >= maxAttempts && time >= catchesUpUntil) {
        giveUp(id, "attempts");
        continue;
      }
      if (entry.row.pictures) void upload(id, entry);
      else if (isValidId(id)) deliver(entry, time + ackTimeoutMs + timeToSend(entry.row.content));
      else deliverOnce(entry.row);
      break;
    }
    schedule(intervalMs);
  }

  function deliver(entry: Entry, inflightUntil: number): void {
    entry.attempts++;
    entry.inflightUntil = inflightUntil;
    try {
      options.transmit(frameOf(entry.row, entry.row.id));
    } catch {
      // The socket is going away, and its close ends this replay.
    }
  }

  async function upload(id: string, entry: Entry): Promise<void> {
    entry.inflightUntil = Number.POSITIVE_INFINITY;
    if (entry.inVain === 0) entry.holdsUpUntil = now() + 2 * ackTimeoutMs + sizeOf(entry.row) / USUAL_LINE;
    try {
      const row = await options.upload?.(entry.row);
      // Its author may have taken it back meanwhile.
      if (row && entries.has(id)) entries.set(id, entryOf(row));
      else entries.delete(id);
    } catch {
      entry.inflightUntil = 0;
      entry.notBefore = now() + (ackTimeoutMs / 5) * 2 ** entry.inVain++;
      if (entry.inVain >= TRIES_HOLDING_UP && now() >= entry.holdsUpUntil) giveUp(id, "uploads");
    }
    wake();
  }

  /** The next frame leaves now and not at the next tick. */
  function wake(): void {
    clearTimer(timer);
    timer = null;
    if (!isStopped) pump();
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
    if (!entries.delete(id)) return;
    givenUp.add(id);
    options.onGiveUp?.(id, reason);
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
    } else {
      giveUp(id, String(frame.code || frame.error || "error"));
      options.onRefusal?.(id, textOf(frame));
    }
  }

  return {
    start() {
      isStopped = false;
      pausedUntil = 0;
      givenUp.clear();
      const waiting = options.getQueue().filter(({ refused }) => !refused);
      entries = new Map(waiting.map((row) => [row.id, entryOf(row)]));
      schedule(0);
    },
    add(row) {
      if (entries.has(row.id)) return;
      givenUp.delete(row.id);
      entries.set(row.id, entryOf(row));
      if (entries.size === 1) wake();
      else schedule(intervalMs);
    },
    drop: (id) => void entries.delete(id),
    hasGivenUp: (id) => givenUp.has(id),
    stop() {
      isStopped = true;
      clearTimer(timer);
      timer = null;
    },
    onFrame(frame) {
      const fields = fieldsOf(frame);
      if (fields.replayed === true) catchesUpUntil = now() + ackTimeoutMs;
      const id = fields.clientRequestId;
      // It comes right behind the refusal, without the message's key.
      if (fields.type === "error" && id === undefined && justRefused) options.onRefusal?.(justRefused, textOf(fields));
      justRefused = null;
      const entry = !isStopped && typeof id === "string" && entries.get(id);
      if (!entry) return false;
      if (fields.type === "command_ack" && fields.applied === false) {
        giveUp(entry.row.id, "refused");
        justRefused = entry.row.id;
        return true;
      }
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

type InboundFields = Partial<
  Record<"type" | "clientRequestId" | "applied" | "code" | "error" | "retryAfterMs" | "replayed", unknown>
>;

function fieldsOf(frame: unknown): InboundFields {
  return typeof frame === "object" && frame !== null ? frame : {};
}

const textOf = ({ error, code }: InboundFields): string => String(error || code || "");

const sizeOf = ({ pictures = [] }: OfflineQueueRow): number =>
  pictures.reduce((size, { fileSize }) => size + fileSize, 0);

/** A top-level message has no `parentId` at all, as when it is sent live: one key must always say the same. */
function frameOf({ content, parent_id, also_send }: OfflineQueueRow, clientRequestId?: string): QueuedMessageFrame {
  return {
    type: "message",
    content,
    ...(parent_id && { parentId: parent_id }),
    ...(also_send && { alsoSendToChannel: also_send }),
    ...(clientRequestId && { clientRequestId }),
  };
}
