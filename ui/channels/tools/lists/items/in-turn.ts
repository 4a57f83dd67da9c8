const last = new Map<string, Promise<unknown>>();

async function endOf(before: Promise<unknown>): Promise<void> {
  const over = new AbortController();
  // When the page goes, nothing can wait any longer.
  const leaving = new Promise((leave) => window.addEventListener("pagehide", leave, { signal: over.signal }));
  await Promise.race([before.catch(() => undefined), leaving]);
  over.abort();
}

/** One after the other for each key: on a slow line the older of two changes could arrive last, and win. */
export function inTurn<T>(key: string, act: () => Promise<T>): Promise<T> {
  const before = last.get(key);
  const run = before ? endOf(before).then(act) : act();
  last.set(key, run);
  const forget = () => void (last.get(key) === run && last.delete(key));
  run.then(forget, forget);
  return run;
}
