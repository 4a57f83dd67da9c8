import { setImmediate as nextTurn } from "node:timers/promises";

interface Source {
  resume(): unknown;
}

/** Of those that were put off so many are read in the next turn from each end of each line. */
const mostPutOff = 16;
/** What people ask for is rarely longer, and what is longer comes in pieces of 64 kB. */
const shortPiece = 4 * 1024;

/**
 * Thousands may send something in one moment. All together they are read up to a limit in one turn of the loop, and the
 * others go on in the next ones, so that whoever asks for something has their turn in between.
 */
export class ReadingTurns {
  private taken = 0;
  private isPlanned = false;
  /** Hundreds of long things would else stand before a single question. */
  private readonly lines: { short: Source[]; long: Source[] } = { short: [], long: [] };

  constructor(private readonly most: number) {}

  /** Whether who comes now is to be paused and put off. */
  get isOver(): boolean {
    return this.taken > this.most;
  }

  take(amount: number): void {
    this.taken += amount;
    void this.plan();
  }

  /** The length is that of what waits, in bytes. */
  putOff(source: Source, length: number): void {
    this.lines[length > shortPiece ? "long" : "short"].push(source);
    void this.plan();
  }

  private async plan(): Promise<void> {
    if (this.isPlanned) return;
    this.isPlanned = true;
    await nextTurn();
    this.isPlanned = false;
    this.taken = 0;
    // In a flood whoever asks for a single thing comes last, and who came first would else never have their turn.
    const { short, long } = this.lines;
    const next = [short, long].flatMap((line) => [...line.splice(0, mostPutOff), ...line.splice(-mostPutOff)]);
    for (const source of next) source.resume();
    if (short.length || long.length) void this.plan();
  }
}
