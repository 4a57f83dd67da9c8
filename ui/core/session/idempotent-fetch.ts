import { acquireRequestKey, REQUEST_KEY_HEADER, type ReleaseOptions, releaseRequestKey } from "./request-keys";

const ERROR_TEXTS: Record<string, string> = {
  idempotency_conflict:
    "This action was already sent with different content, so it was not applied again. Send it as a new message instead.",
  invalid_client_request_id: "The app sent an invalid request key, so the action was not applied. Please try again.",
};

export const idempotencyErrorText = (code: string | null | undefined): string | null =>
  (code && Object.hasOwn(ERROR_TEXTS, code) && ERROR_TEXTS[code]) || null;

/** The engine answers a repeat from its memory; for the sender that is a message which had already arrived. */
export async function translateReplayedResponse(response: Response): Promise<Response> {
  const { headers } = response;
  const replayed = headers.get("Idempotent-Replayed") === "true";
  if (!replayed || !headers.get("content-type")?.includes("application/json")) return response;
  const body: unknown = await response
    .clone()
    .json()
    .catch(() => null);
  if (typeof body !== "object" || body === null || !("deduplicated" in body) || !("originalStatus" in body)) {
    return response;
  }
  if (body.deduplicated !== true || typeof body.originalStatus !== "number") return response;
  return Response.json({ error: "already_delivered" }, { status: 409 });
}

type Fetch = (input: string | URL | Request, init?: RequestInit) => Promise<Response>;

export interface IdempotentFetchOptions extends ReleaseOptions {
  /** What two requests have in common that are the same action; without it, all of their body. */
  sameIn?: (body: unknown) => unknown;
}

/** A fetch whose agent turns and decisions are applied once, however often they are sent. */
export function createIdempotentFetch(fetchFn: Fetch, options: IdempotentFetchOptions = {}): Fetch {
  const { sameIn = (body) => body } = options;
  return async (input, init) => {
    const url = input instanceof Request ? input.url : String(input);
    const acquired = acquireRequestKey(init?.method, url, sameIn(init?.body), options.store);
    if (!acquired) return fetchFn(input, init);
    const headers = new Headers(init?.headers);
    if (!headers.has(REQUEST_KEY_HEADER)) headers.set(REQUEST_KEY_HEADER, acquired.key);
    let res: Response;
    try {
      res = await fetchFn(input, { ...init, headers });
    } catch (error) {
      await releaseRequestKey(acquired, { error }, options);
      throw error;
    }
    await releaseRequestKey(acquired, { res }, options);
    return translateReplayedResponse(res);
  };
}
