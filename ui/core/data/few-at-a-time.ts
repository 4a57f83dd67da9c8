const MAX_RUNNING = 4;

/** Has few of the tasks run at once, and of those that wait the newest first: somebody has just come to what it is for. */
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
      const next = waiting.pop();
      // The slot passes on as it is.
      if (next) next();
      else running -= 1;
    }
  };
}
