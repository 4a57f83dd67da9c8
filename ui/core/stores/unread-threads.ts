import { useEffect, useState } from "react";
import { numberOf, recordOf, requestJson } from "../session";

const threadsOf = (answer: unknown) => numberOf(recordOf(recordOf(answer)["byCategory"])["threads"]) ?? null;

/** Threads with something new; null while nobody knows. Another key asks again. */
export function useUnreadThreadCount(key: unknown): number | null {
  const [count, setCount] = useState<number | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for what may have changed the count
  useEffect(() => {
    const leave = new AbortController();
    requestJson("/api/channels/me/activity/unread", { signal: leave.signal, parse: threadsOf })
      .catch(() => null)
      .then((threads) => leave.signal.aborted || setCount(threads));
    return () => leave.abort();
  }, [key]);
  return count;
}
