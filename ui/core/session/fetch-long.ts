import { orAborted } from "@shared/or-aborted";
import { NO_BODY } from "./admin-proxy";
import { API_BASE } from "./api-base";
import { bridge } from "./bridge";

/**
 * A `fetch` for text that may take minutes to come, such as an agent's answer. The browser has six connections to the engine
 * for all windows together, so the host holds these, and everything else still gets through.
 */
export async function fetchLong(url: string, init: RequestInit = {}): Promise<Response> {
  const { openAnswer, readAnswer, leaveAnswer } = bridge() ?? {};
  const { method = "GET", headers, body, signal } = init;
  const isOurs = url.startsWith(`${API_BASE}/`) && (body == null || typeof body === "string");
  if (!openAnswer || !readAnswer || !leaveAnswer || !isOurs) return fetch(url, init);

  const given = signal ?? new AbortController().signal;
  given.throwIfAborted();
  const id = crypto.randomUUID();
  const leave = () => void leaveAnswer(id).catch(() => undefined);
  given.addEventListener("abort", leave, { once: true });
  const breakOff = (cause: unknown): never => {
    leave();
    // As the browser's own fetch says it.
    throw new TypeError("Failed to fetch", { cause });
  };
  const request = {
    path: url.slice(API_BASE.length),
    method,
    headers: Object.fromEntries(new Headers(headers)),
    ...(typeof body === "string" && { body }),
  };
  const head = await orAborted(given, openAnswer(id, request).catch(breakOff));
  // The host sends nothing that holds one of its secrets. What users write themselves is theirs to send.
  if (!head) return fetch(url, init);

  const encoder = new TextEncoder();
  const pieces = new ReadableStream<Uint8Array<ArrayBuffer>>({
    start: (answer) => given.addEventListener("abort", () => answer.error(given.reason), { once: true }),
    async pull(answer) {
      const piece = await readAnswer(id).catch(breakOff);
      if (given.aborted) return;
      if (piece === null) answer.close();
      else answer.enqueue(encoder.encode(piece));
    },
    cancel: leave,
  });
  return new Response(NO_BODY.has(head.status) ? null : pieces, head);
}
