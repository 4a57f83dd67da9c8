import { setImmediate as nextTurn } from "node:timers/promises";

interface Source {
  resume(): unknown;
}

/** Of those that were put off so many are read in the next turn from each end of their line. */
const mostPutOff = 4;

/**
 * Thousands may send something in one moment. All together they are read up to a limit in one turn of the loop, and the
 * others go on in the next ones, so that whoever asks for something has their turn in between.
 */
export class ReadingTurns {
  private taken = 0;
  private isPlanned = false;
  private readonly waiting: Source[] = [];

  constructor(private readonly most: number) {}

  /** Whether who comes now is to be paused and put off. */
  get isOver(): boolean {
    return this.taken > this.most;
  }

  take(amount: number): void {
    this.taken += amount;
    void this.plan();
  }

  putOff(source: Source): void {
    this.waiting.push(source);
    void this.plan();
  }

  private async plan(): Promise<void> {
    if (this.isPlanned) return;
    this.isPlanned = true;
    await nextTurn();
    this.isPlanned = false;
    this.taken = 0;
    // In a flood whoever asks for a single thing comes last, and who came first would else never have their turn.
    const next = [...this.waiting.splice(0, mostPutOff), ...this.waiting.splice(-mostPutOff)];
    for (const source of next) source.resume();
    if (this.waiting.length) void this.plan();
  }
}
