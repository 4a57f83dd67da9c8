import { acquireRequestKey, createIdempotentFetch, REQUEST_KEY_HEADER, releaseRequestKey } from "@core";

const send = createIdempotentFetch((input, init) => fetch(input, init), { releaseOnAbort: true });

/** A retry asks for the same turn as the send that was lost, though it is told to the engine in other words. */
function turnOf(body: unknown): string {
  const { trigger: _trigger, messageId: _messageId, ...turn } = JSON.parse(String(body));
  return JSON.stringify(turn);
}

/** Sends a turn so that it runs once, however often the user has to try. */
export async function fetchTurn(url: string, init: RequestInit): Promise<Response> {
  const acquired = acquireRequestKey("POST", url, turnOf(init.body));
  const headers = new Headers(init.headers);
  if (acquired) headers.set(REQUEST_KEY_HEADER, acquired.key);
  try {
    const res = await send(url, { ...init, headers });
    await releaseRequestKey(acquired, { res });
    return res;
  } catch (error) {
    await releaseRequestKey(acquired, { error }, { releaseOnAbort: true });
    throw error;
  }
}
