import type { Store } from "../core/store";

/**
 * Dates the frames of agents' turns. An agent's frames in a channel must rise strictly, or the pages drop them: also when
 * the time of day is set back, and over a restart of the engine.
 */
export class TurnClock {
  private seq = 0;
  private last: number;

  constructor(store: Store) {
    const newest = store.get<{ at: string | null }>("SELECT max(last_message_at) AS at FROM channels")?.at;
    this.last = newest ? Date.parse(newest) : 0;
  }

  now(): number {
    this.last = Math.max(this.last, Date.now());
    return this.last;
  }

  next(startedAt: number) {
    return { ts: this.now(), seq: ++this.seq, startedAt };
  }
}
