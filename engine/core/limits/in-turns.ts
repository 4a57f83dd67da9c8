import { elapsed } from "../clock";
import type { Effort } from "./effort";
import type { OneByOne } from "./one-by-one";

/** How long somebody's work goes on before others have their turn. */
const mostAtOnce = 10;

/** Does long work for somebody step by step. Others have their turn in between, so what it reads may change meanwhile. */
export async function inTurns<T>(
  { effort, line }: { effort: Pick<Effort, "count">; line: Pick<OneByOne, "next"> },
  personId: string,
  steps: Generator<unknown, T>,
): Promise<T> {
  for (;;) {
    const step = effort.count(personId, () => {
      const until = elapsed() + mostAtOnce;
      for (;;) {
        const next = steps.next();
        if (next.done || elapsed() >= until) return next;
      }
    });
    if (step.done) return step.value;
    await line.next(personId);
  }
}
