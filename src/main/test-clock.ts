import { setTimeout as delay, setImmediate as nextTurn } from "node:timers/promises";
import type { Clock, TimerHandle } from "./clock";

/**
 * Turns of the event loop in which a client and a server of this process finish all that follows from one event. Counted
 * in turns and not in milliseconds, a busy machine needs no more of them.
 */
const QUIET_TURNS = 300;
/** On a machine that is all busy the system itself needs a moment to carry something from one socket to the other. */
const REST_EVERY = 100;

/** Time that passes when the test says so, beside sockets and requests that are real. */
export class TestClock implements Clock {
  private time = Date.now();
  private lastHandle = 0;
  private readonly timers = new Map<TimerHandle, { at: number; callback: () => void }>();

  now = () => this.time;
  setTimer = (callback: () => void, ms: number): TimerHandle => {
    this.timers.set(++this.lastHandle, { at: this.time + ms, callback });
    return this.lastHandle;
  };
  clearTimer = (timer: TimerHandle | null) => {
    if (timer !== null) this.timers.delete(timer);
  };

  /** Lets the time pass from timer to timer, and after each lets the network do what follows from it. */
  async pass(ms: number): Promise<void> {
    const end = this.time + ms;
    for (;;) {
      for (let turn = 1; turn <= QUIET_TURNS; turn++) await (turn % REST_EVERY ? nextTurn() : delay(1));
      const [next] = [...this.timers].filter(([, { at }]) => at <= end).toSorted(([, a], [, b]) => a.at - b.at);
      if (!next) break;
      const [handle, { at, callback }] = next;
      this.timers.delete(handle);
      this.time = Math.max(this.time, at);
      callback();
    }
    this.time = end;
  }
}
