/** Holes in a row after which a channel stops asking for the missing frames and its history is read anew. */
export const MAX_GAP_RESUMES = 3;

export const CLIENT_REQUEST_ID_RE = /^[A-Za-z0-9_.-]{1,128}$/;

/** Whether a send carries a key under which the engine applies it only once. */
export function isClientRequestId(value: unknown): value is string {
  return typeof value === "string" && CLIENT_REQUEST_ID_RE.test(value);
}

export interface StreamGap {
  /** The last number without a hole before it. */
  after: number;
  got: number;
  /** True when asking again has not helped: the frame counts as accepted, and what lies before it is lost to the stream. */
  giveUp: boolean;
}

export interface StreamVerdict {
  accept: boolean;
  gap: StreamGap | null;
}

export interface StreamCursors {
  /** What a new socket asks to resume from; null when the channel's stream has carried no number yet. */
  sinceFor(slug: string): number | null;
  observe(slug: string, frame: unknown, resumeSince: number | null): StreamVerdict;
  accept(slug: string, frame: unknown, resumeSince: number | null): boolean;
  clear(slug: string): void;
  clearAll(): void;
}

const ACCEPTED: StreamVerdict = { accept: true, gap: null };
const REPEATED: StreamVerdict = { accept: false, gap: null };

/** Remembers for each channel the last numbered frame, so that a lost connection neither loses nor repeats any. */
export function createStreamCursors(): StreamCursors {
  const cursors = new Map<string, number>();
  /** Holes seen in a row. */
  const streaks = new Map<string, number>();

  function observeGap(slug: string, after: number, got: number): StreamVerdict {
    const streak = (streaks.get(slug) ?? 0) + 1;
    const giveUp = streak > MAX_GAP_RESUMES;
    if (giveUp) {
      cursors.set(slug, got);
      streaks.delete(slug);
    } else streaks.set(slug, streak);
    return { accept: giveUp, gap: { after, got, giveUp } };
  }

  function observe(slug: string, frame: unknown, resumeSince: number | null): StreamVerdict {
    const { type, streamSeq, replayed } = fieldsOf(frame);
    if (!isSequenceNumber(streamSeq)) return ACCEPTED;
    const cursor = cursors.get(slug);
    const advance = () => void cursors.set(slug, Math.max(cursor ?? 0, streamSeq));

    switch (type) {
      case "connected":
        // A resumed socket gets what it missed after this, so the head must not hide it.
        if (resumeSince === null || cursor === undefined) advance();
        return ACCEPTED;
      case "cursor_expired":
        cursors.set(slug, streamSeq);
        return ACCEPTED;
      case "replay_complete":
        advance();
        return ACCEPTED;
    }
    if (cursor !== undefined && streamSeq > cursor + 1) return observeGap(slug, cursor, streamSeq);
    if (cursor !== undefined && streamSeq <= cursor) return REPEATED;
    cursors.set(slug, streamSeq);
    // Replayed frames come after each resume; only live ones show that the stream has healed.
    if (replayed !== true) streaks.delete(slug);
    return ACCEPTED;
  }

  return {
    sinceFor: (slug) => cursors.get(slug) ?? null,
    observe,
    accept: (slug, frame, resumeSince) => observe(slug, frame, resumeSince).accept,
    clear(slug) {
      cursors.delete(slug);
      streaks.delete(slug);
    },
    clearAll() {
      cursors.clear();
      streaks.clear();
    },
  };
}

function fieldsOf(frame: unknown): { type?: unknown; streamSeq?: unknown; replayed?: unknown } {
  return typeof frame === "object" && frame !== null ? frame : {};
}

function isSequenceNumber(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) >= 0;
}
