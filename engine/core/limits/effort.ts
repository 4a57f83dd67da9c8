import { workedMs } from "../../../src/shared/worked-ms";
import { elapsed } from "../clock";
import { Refusal } from "../refusal";

const most = 10_000;
/** How much of the engine's time one person may take when they never stop asking. */
const share = 0.25;

/**
 * The engine does one thing at a time, so whoever asks for long things keeps everybody waiting. This counts how long it
 * worked for each person, and turns down who took too much until the others had their turn. Work is time of the processor:
 * nobody is refused because other programs keep the machine busy.
 */
export class Effort {
  private readonly taken = new Map<string, { ms: number; at: number }>();

  /** What is done for somebody step by step, and has not ended. */
  private readonly long = new Map<string, Promise<void>>();

  longWorkFor(personId: string): Promise<void> | undefined {
    return this.long.get(personId);
  }

  /** To be called when long work goes on after its first step. Answers what to call at its end. */
  beginLongWork(personId: string): () => void {
    let end = () => {};
    const own = new Promise<void>((resolve) => {
      end = resolve;
    });
    const work = Promise.all([this.long.get(personId), own]).then(() => {
      if (this.long.get(personId) === work) this.long.delete(personId);
    });
    this.long.set(personId, work);
    return end;
  }

  takenBy(personId: string): number {
    const { ms, at } = this.taken.get(personId) ?? { ms: 0, at: 0 };
    return Math.max(0, ms - (elapsed() - at) * share);
  }

  /** Milliseconds until this person may ask again. */
  waitOf(personId: string): number {
    return Math.ceil(Math.max(0, this.takenBy(personId) - most) / share);
  }

  /** Counts what the work takes until it ends or waits for something. */
  count<T>(personId: string, work: () => T): T {
    const begun = workedMs();
    try {
      return work();
    } finally {
      this.add(personId, workedMs() - begun);
    }
  }

  add(personId: string, ms: number): void {
    if (ms > 0) this.taken.set(personId, { ms: this.takenBy(personId) + ms, at: elapsed() });
  }

  refuseBusy(personId: string): void {
    if (this.waitOf(personId) > 0) throw new Refusal(429, "That was a lot of work at once. Try again in a moment.");
  }
}
