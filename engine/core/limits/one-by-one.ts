import { setImmediate as nextTurn } from "node:timers/promises";

/**
 * All that has arrived when the engine looks is done before it looks again. So whoever asks for a hundred long things in
 * one moment gets them one by one, and what others ask for comes in between.
 */
export class OneByOne {
  private readonly last = new Map<string, Promise<void>>();

  /** What to wait for before work for somebody begins. */
  next(key: string): Promise<void> | undefined {
    const before = this.last.get(key);
    const own = Promise.resolve(before).then(() => nextTurn());
    this.last.set(key, own);
    void own.then(() => {
      if (this.last.get(key) === own) this.last.delete(key);
    });
    return before;
  }
}
