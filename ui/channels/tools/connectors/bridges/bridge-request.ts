import { adminHeaders, fetchWithTimeout, recordOf, textOf, userHeaders } from "@core";

/** How a bridge is asked, and in whose name. */
export interface BridgeDeps {
  fetch: typeof fetchWithTimeout;
  headers: () => Record<string, string>;
}

export const adminBridgeDeps: BridgeDeps = { fetch: fetchWithTimeout, headers: adminHeaders };
export const userBridgeDeps: BridgeDeps = { fetch: fetchWithTimeout, headers: userHeaders };

export type BridgeResult = { ok: true; body: unknown } | { ok: false; status: number; error: string };

export interface BridgeRequest {
  method?: "GET" | "POST" | "DELETE";
  json?: object;
  /** Said of a 404 that gives no reason. */
  notFound?: string;
}

/** A refusal is a result like any other; only a request without an answer raises. */
export async function bridgeRequest(
  deps: BridgeDeps,
  path: string,
  request: BridgeRequest = {},
): Promise<BridgeResult> {
  const { method = "GET", json, notFound = "Not found (the engine may need an update)." } = request;
  const response = await deps.fetch(path, {
    method,
    headers: { ...deps.headers(), ...(json && { "Content-Type": "application/json" }) },
    body: json && JSON.stringify(json),
  });
  const body: unknown = await response.json().catch(() => null);
  if (response.ok) return { ok: true, body };
  const { status } = response;
  const otherwise = status === 404 ? notFound : `Request failed (${status})`;
  return { ok: false, status, error: textOf(recordOf(body)["error"]) ?? otherwise };
}

/** For what a screen begins with: gives the answer, or raises what the screen shows in its place. */
export async function bridgeAnswer(
  asked: Promise<BridgeResult>,
  noAnswer: string,
  refusal: (status: number) => string | undefined = () => undefined,
): Promise<unknown> {
  const result = await asked.catch(() => {
    throw new Error(noAnswer);
  });
  if (result.ok) return result.body;
  throw new Error(refusal(result.status) ?? result.error);
}
