import { setImmediate as nextTurn, setTimeout as sleep } from "node:timers/promises";
import { elapsed } from "../clock";

const shortMs = 10;
const longestPause = 100;
/** What one person asks for when they open the program in a large workspace takes as long: they wait for no pause. */
const burst = 250;

/**
 * Ends when the work that begins now is done and others have had their turn: after long work for as long again, once much
 * was done without a break. Gives how much that is by now.
 */
async function letOthersIn(doneBefore = 0, turn: () => Promise<unknown> = nextTurn): Promise<number> {
  const begun = elapsed();
  // Comes right after this work: what others do in the same turn doesn't count.
  await new Promise<void>((resolve) => process.nextTick(resolve));
  const worked = elapsed() - begun;
  const done = doneBefore + worked;
  await turn();
  // What others ask for may still be on its way, and turns without work take no time.
  if (worked > shortMs && done > burst) await sleep(Math.min(worked, longestPause));
  return done;
}

/**
 * All that has arrived when the engine looks is done before it looks again. So whoever asks for a hundred long things in
 * one moment gets them one by one, and what others ask for comes in between.
 */
export class OneByOne {
  private readonly last = new Map<string, Promise<number>>();

  constructor(private readonly turn?: () => Promise<unknown>) {}

  /** What to wait for before work for somebody begins. Whoever is gone by then takes no turn. */
  next(key: string, isGone = () => false): Promise<unknown> | undefined {
    const before = this.last.get(key);
    const own = Promise.resolve(before).then((done = 0) => (isGone() ? done : letOthersIn(done, this.turn)));
    this.last.set(key, own);
    void own.then(() => {
      if (this.last.get(key) === own) this.last.delete(key);
    });
    return before;
  }
}
