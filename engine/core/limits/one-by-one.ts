import { setImmediate as nextTurn } from "node:timers/promises";
import { elapsed } from "../clock";

const mostTurns = 100;

/**
 * Ends when the work that begins now is done and others have had their turn: after long work several, for at most as long
 * again. In each turn of its loop the engine takes one new connection, and many may wait at its door.
 */
async function letOthersIn(): Promise<void> {
  const begun = elapsed();
  await nextTurn();
  const done = elapsed();
  for (let turn = 1; turn < mostTurns && elapsed() - done < done - begun; turn++) await nextTurn();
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
