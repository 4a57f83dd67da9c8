/** Lets one of several take its turn at a time, in the order in which they asked. */
export class Floor {
  private readonly tails = new Map<string, Promise<void>>();

  /** Resolves when the floor is free, with the function that gives it back. */
  async take(key: string): Promise<() => void> {
    const before = this.tails.get(key);
    let giveBack = () => {};
    const held = new Promise<void>((resolve) => {
      giveBack = resolve;
    });
    const tail = Promise.resolve(before).then(() => held);
    this.tails.set(key, tail);
    await before;
    return () => {
      giveBack();
      if (this.tails.get(key) === tail) this.tails.delete(key);
    };
  }
}
