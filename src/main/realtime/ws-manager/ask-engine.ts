import type { Clock, TimerHandle } from "../../clock";
import { netFetch } from "../../egress/egress";
import type { PoolSession } from "./pool-session";

const SILENT_MS = 15_000;

/** Asks the engine in the user's name. Nobody waits for an answer of which nothing comes; on a slow line a long one takes its time. */
export async function askEngine<T>(
  { base, token }: Pick<PoolSession, "base" | "token">,
  clock: Clock,
  path: string,
  read: (response: Response) => Promise<T>,
  method: "GET" | "POST" = "GET",
): Promise<T> {
  const abort = new AbortController();
  let timer: TimerHandle | null = null;
  const hear = () => {
    clock.clearTimer(timer);
    timer = clock.setTimer(() => abort.abort(), SILENT_MS);
  };
  hear();
  try {
    const headers = { Authorization: `Bearer ${token}` };
    const response = await netFetch(base + path, { method, headers, signal: abort.signal });
    const listen = new TransformStream<Uint8Array, Uint8Array>({
      transform(piece, next) {
        hear();
        next.enqueue(piece);
      },
    });
    return await read(response.body ? new Response(response.body.pipeThrough(listen), response) : response);
  } finally {
    clock.clearTimer(timer);
  }
}
