import { elapsed } from "../clock";
import type { Effort } from "./effort";
import type { OneByOne } from "./one-by-one";

/** How long somebody's work goes on before others have their turn. */
const mostAtOnce = 10;

/**
 * Does long work for somebody step by step. Others have their turn in between, so what it reads may change meanwhile. What
 * else its person asks for begins when it has ended: hundreds of half-read lists would fill the memory.
 */
export async function inTurns<T>(
  { effort, line }: { effort: Pick<Effort, "count" | "beginLongWork">; line: Pick<OneByOne, "next"> },
  personId: string,
  steps: Generator<unknown, T>,
): Promise<T> {
  const goOn = () =>
    effort.count(personId, () => {
      const until = elapsed() + mostAtOnce;
      for (;;) {
        const next = steps.next();
        if (next.done || elapsed() >= until) return next;
      }
    });
  let step = goOn();
  if (step.done) return step.value;
  const end = effort.beginLongWork(personId);
  try {
    while (!step.done) {
      await line.next(personId);
      step = goOn();
    }
    return step.value;
  } finally {
    end();
  }
}
