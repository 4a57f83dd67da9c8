import { setImmediate as nextTurn, setTimeout as sleep } from "node:timers/promises";

const shortMs = 10;
const longestPause = 100;
/** What one person asks for when they open the program in a large workspace takes as long: they wait for no pause. */
const burst = 250;
/** What strangers ask for is short. With a turn for each whoever signs in would wait for hundreds of them. */
export const strangersMs = 10;

/**
 * All that has arrived when the engine looks is done before it looks again. So whoever asks for a hundred long things in
 * one moment gets them one by one, and what others ask for comes in between.
 */
export class OneByOne {
  private readonly last = new Map<string, Promise<number>>();
  private sinceTurn = 0;
  private countedAt = 0;

  constructor(
    private readonly turn: () => Promise<unknown> = nextTurn,
    /** Milliseconds of work for which one turn will do. */
    private readonly msInTurn = 0,
  ) {}

  /**
   * Ends when the work that begins now is done and others have had their turn: after long work for as long again, once much
   * was done without a break. Gives how much that is by now.
   */
  private async letOthersIn(doneBefore: number): Promise<number> {
    const begun = performance.now();
    // Comes right after this work: what others do in the same turn doesn't count.
    await new Promise<void>((resolve) => process.nextTick(resolve));
    const now = performance.now();
    const worked = now - begun;
    const done = doneBefore + worked;
    // Several lines may go on in the same turn.
    this.sinceTurn += now - Math.max(begun, this.countedAt);
    this.countedAt = now;
    if (this.sinceTurn < this.msInTurn) return done;
    await this.turn();
    this.sinceTurn = 0;
    // What others ask for may still be on its way, and turns without work take no time.
    if (worked > shortMs && done > burst) await sleep(Math.min(worked, longestPause));
    return done;
  }

  /** What to wait for before work for somebody begins. Whoever is gone by then takes no turn. */
  next(key: string, isGone = () => false): Promise<unknown> | undefined {
    const before = this.last.get(key);
    const own = Promise.resolve(before).then((done = 0) => (isGone() ? done : this.letOthersIn(done)));
    this.last.set(key, own);
    void own.then(() => {
      if (this.last.get(key) === own) this.last.delete(key);
    });
    return before;
  }
}
