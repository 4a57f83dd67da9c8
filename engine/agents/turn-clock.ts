import { recordsOf } from "../core/records";
import type { Store } from "../core/store";

const LONGEST_TURN_MS = 60 * 60 * 1000;

/**
 * Dates the frames of agents' turns. An agent's frames in a channel must rise strictly, or the pages drop them: also when
 * the time of day is set back, and over a restart of the engine.
 */
export class TurnClock {
  private seq = 0;
  private last = 0;

  constructor(store: Store) {
    const starts = recordsOf<{ id: string; at: number }>(store, "turn_clock");
    const newest = store.get<{ at: string | null }>("SELECT max(last_message_at) AS at FROM channels")?.at;
    const told = Math.max(newest ? Date.parse(newest) : 0, starts.get("last")?.at ?? 0);
    if (told <= Date.now()) return;
    // The frames of the last turns are later than the message that they answered, and each start counts anew from one.
    this.last = told + LONGEST_TURN_MS;
    starts.put("", { id: "last", at: this.last });
  }

  now(): number {
    this.last = Math.max(this.last, Date.now());
    return this.last;
  }

  next(startedAt: number) {
    return { ts: this.now(), seq: ++this.seq, startedAt };
  }
}
