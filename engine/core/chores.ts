import { setTimeout as sleep } from "node:timers/promises";
import { diskTrouble } from "../../src/shared/disk-trouble";
import { type Records, recordsOf } from "./records";
import type { Store } from "./store";

/** How long the engine works at a stretch. Nobody notices so short a wait. */
const stretchMs = 10;
/** What they change is stored together, which takes as long again when it lies all over the file. */
const mostSteps = 30;
const tryAgainMs = 1000;

/** Does one small step after the other. It begins anew after a restart, and when a step could not be stored. */
type Steps = (about: string, value: string) => Iterator<void>;

interface Chore {
  id: string;
  kind: string;
  about: string;
  value: string;
}

/**
 * Work that grows with what people have written, such as deleting it. It is done bit by bit, with room for others in
 * between, and written down until it is done, so that it outlives the engine. What takes but a moment is done as soon as
 * the change is stored that calls for it.
 */
export class Chores {
  private readonly kinds = new Map<string, Steps>();
  private readonly kept: Records<Chore>;
  private readonly open = new Map<string, { chore: Chore; steps: Iterator<void> }>();
  private working?: Promise<void>;
  /** How long chores have been done at once since the others last had their turn: somebody may begin hundreds. */
  private busyMs = 0;

  constructor(
    private readonly store: Store,
    private readonly closing: AbortSignal,
  ) {
    this.kept = recordsOf(store, "chore");
  }

  /** Tells how a kind of chore is done. Gives what begins one, in place of an earlier one about the same thing. */
  define(kind: string, steps: Steps): (about: string, value?: string) => void {
    this.kinds.set(kind, steps);
    return (about, value = "") =>
      this.store.write(() => {
        const chore = { id: `${kind} ${about}`, kind, about, value };
        this.kept.put("", chore);
        this.store.after(() => {
          this.takeUp(chore);
          this.workOn();
          while (this.open.has(chore.id) && this.busyMs < stretchMs) this.work(chore);
        });
      });
  }

  /** Goes on with what an earlier start of the engine has left. */
  resume(): void {
    for (const chore of this.kept.list()) this.takeUp(chore);
    this.workOn();
  }

  private takeUp(chore: Chore): void {
    const steps = this.kinds.get(chore.kind)?.(chore.about, chore.value);
    if (steps) this.open.set(chore.id, { chore, steps });
  }

  private work(chore: Chore): void {
    const entry = this.open.get(chore.id);
    if (!entry) return;
    const begun = performance.now();
    try {
      const isDone = this.store.write(() => {
        for (let step = 0; step < mostSteps && performance.now() - begun < stretchMs; step++)
          if (entry.steps.next().done) return this.kept.remove(chore.id);
        return false;
      });
      // The next one has its turn.
      this.open.delete(chore.id);
      if (!isDone) this.open.set(chore.id, entry);
    } catch (error) {
      // What it takes for done is not stored.
      this.takeUp(chore);
      throw error;
    } finally {
      this.busyMs += performance.now() - begun;
    }
  }

  private workOn(): void {
    this.working ??= this.workThrough();
  }

  private async workThrough(): Promise<void> {
    let isFull = false;
    for (;;) {
      // The others have as much time as the chores.
      await sleep(isFull ? tryAgainMs : this.busyMs, undefined, { signal: this.closing }).catch(() => {});
      this.busyMs = 0;
      const [next] = this.open.values();
      if (!next || this.closing.aborted) {
        this.working = undefined;
        return;
      }
      try {
        this.work(next.chore);
        isFull = false;
      } catch (error) {
        isFull = diskTrouble(error) === "full";
        if (isFull) continue;
        console.error("A chore failed and waits for the engine's next start:", error);
        this.open.delete(next.chore.id);
      }
    }
  }

  /** Once the engine ends, nothing is begun any more. */
  async close(): Promise<void> {
    await this.working;
  }
}
