import type { Call } from "./api";
import { Refusal } from "./refusal";
import { fingerprint, isRequestKey, type RequestKeys } from "./request-keys";

const underWay = new Set<string>();

/**
 * Applies a request once per `X-Client-Request-Id`. A repeat gets what the first was answered, marked as a repeat. A
 * refused request frees its key. `content` is what must be equal in a repeat.
 */
export async function once(
  keys: RequestKeys,
  call: Call,
  caller: string,
  content: unknown,
  apply: () => Promise<Record<string, unknown>>,
): Promise<Record<string, unknown>> {
  const key = call.request.headers["x-client-request-id"];
  if (key === undefined) return apply();
  if (!isRequestKey(key)) throw new Refusal(400, "invalid_client_request_id");
  const path = call.request.url.split("?")[0] ?? "";
  const mark = fingerprint(content);
  const known = keys.find(caller, path, key);
  if (known) {
    if (known.fingerprint !== mark) throw new Refusal(409, "idempotency_conflict");
    call.reply.code(known.status).header("Idempotent-Replayed", "true");
    return { ...known.answer, deduplicated: true, originalStatus: known.status };
  }
  const running = `${caller} ${path} ${key}`;
  if (underWay.has(running)) throw new Refusal(409, "idempotency_in_progress");
  underWay.add(running);
  try {
    const answer = await apply();
    keys.keep(caller, path, key, { fingerprint: mark, status: 200, answer }, 60);
    return answer;
  } finally {
    underWay.delete(running);
  }
}
