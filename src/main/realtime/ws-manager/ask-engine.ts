import type { Clock } from "../../clock";
import { netFetch } from "../../egress/egress";
import type { PoolSession } from "./pool-session";

const TIMEOUT_MS = 15_000;

/** Asks the engine in the user's name. The time allowed covers the reading of the answer too. */
export async function askEngine<T>(
  { base, token }: Pick<PoolSession, "base" | "token">,
  clock: Clock,
  path: string,
  read: (response: Response) => Promise<T>,
  method: "GET" | "POST" = "GET",
): Promise<T> {
  const abort = new AbortController();
  const timer = clock.setTimer(() => abort.abort(), TIMEOUT_MS);
  try {
    const headers = { Authorization: `Bearer ${token}` };
    return await read(await netFetch(base + path, { method, headers, signal: abort.signal }));
  } finally {
    clock.clearTimer(timer);
  }
}
