import { setImmediate as nextTurn, setTimeout as sleep } from "node:timers/promises";
import { elapsed } from "../clock";

const shortMs = 10;
const longestPause = 100;

/** Ends when the work that begins now is done and others have had their turn: after long work for as long again. */
async function letOthersIn(): Promise<void> {
  const begun = elapsed();
  // Comes right after this work: what others do in the same turn doesn't count.
  await new Promise<void>((resolve) => process.nextTick(resolve));
  const worked = elapsed() - begun;
  await nextTurn();
  // What others ask for may still be on its way, and turns without work take no time.
  if (worked > shortMs) await sleep(Math.min(worked, longestPause));
}

/**
 * All that has arrived when the engine looks is done before it looks again. So whoever asks for a hundred long things in
 * one moment gets them one by one, and what others ask for comes in between.
 */
export class OneByOne {
  private readonly last = new Map<string, Promise<void>>();

  /** What to wait for before work for somebody begins. */
  next(key: string): Promise<void> | undefined {
    const before = this.last.get(key);
    const own = Promise.resolve(before).then(letOthersIn);
    this.last.set(key, own);
    void own.then(() => {
      if (this.last.get(key) === own) this.last.delete(key);
    });
    return before;
  }
}
