const MAX_RUNNING = 4;

/** Has few of the tasks run at once, in the order of asking: a page full of cards would flood the engine. */
export function fewAtATime(): <T>(task: () => Promise<T>, signal?: AbortSignal) => Promise<T> {
  let running = 0;
  const waiting: (() => void)[] = [];
  return async (task, signal) => {
    if (running === MAX_RUNNING) await new Promise<void>((start) => waiting.push(start));
    else running += 1;
    try {
      // Nobody may want it any more.
      signal?.throwIfAborted();
      return await task();
    } finally {
      const next = waiting.shift();
      // The slot passes on as it is.
      if (next) next();
      else running -= 1;
    }
  };
}
