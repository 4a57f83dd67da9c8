/** As much of a channel frame as tells its place in the stream. */
export interface SequencedFrame {
  type: string;
  streamSeq?: unknown;
  resumeSince?: unknown;
}

export interface SeqVerdict {
  /** The frame was applied before. */
  drop: boolean;
  /** Frames were missed that no replay brings: load the history again. */
  resync: boolean;
  replayDone: boolean;
}

export interface StreamSeqTracker {
  observe(frame: SequencedFrame): SeqVerdict;
  reset(): void;
  /** The stream has carried a number, so a reconnect replays what was missed. */
  readonly capable: boolean;
  /** The highest number applied. */
  readonly max: number | null;
}

const GO_ON: SeqVerdict = { drop: false, resync: false, replayDone: false };

export const isStreamSeq = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0;

export function createStreamSeqTracker(): StreamSeqTracker {
  let max: number | null = null;
  let capable = false;

  return {
    get capable() {
      return capable;
    },
    get max() {
      return max;
    },
    reset() {
      max = null;
      capable = false;
    },
    observe({ type, streamSeq, resumeSince }) {
      if (!isStreamSeq(streamSeq)) return GO_ON;
      const wasCapable = capable;
      const before = max;
      capable = true;
      if (type === "connected") {
        // After a resume, the replay itself moves the number on.
        if (isStreamSeq(resumeSince)) return GO_ON;
        max = Math.max(before ?? 0, streamSeq);
        return { ...GO_ON, resync: wasCapable && before !== null && streamSeq > before };
      }
      if (type === "cursor_expired") {
        max = streamSeq;
        return { drop: false, resync: true, replayDone: true };
      }
      if (type === "replay_complete") {
        max = Math.max(before ?? 0, streamSeq);
        return { ...GO_ON, replayDone: true };
      }
      if (before !== null && streamSeq <= before) return { ...GO_ON, drop: true };
      max = streamSeq;
      return GO_ON;
    },
  };
}
