import { setImmediate as nextTurn } from "node:timers/promises";
import { elapsed } from "../clock";
import type { Effort } from "./effort";
import type { OneByOne } from "./one-by-one";

/** How long somebody's work goes on before others have their turn. */
const mostAtOnce = 10;

/** In each turn of the loop only one new connection is let in, and fifty people may look at long lists in one moment. */
const turnsBetween = 5;
/** Ends with the last step that anybody waits for. */
let last: Promise<unknown> = Promise.resolve();

/** One step at a time, whoever they are for. */
function inLine<T>(step: () => T): Promise<T> {
  const before = last;
  const done = (async () => {
    await before;
    for (let turn = 0; turn < turnsBetween; turn++) await nextTurn();
    return step();
  })();
  last = done.catch(() => undefined);
  return done;
}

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
      step = await inLine(goOn);
    }
    return step.value;
  } finally {
    end();
  }
}
