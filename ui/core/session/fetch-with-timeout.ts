import { orAborted } from "@shared/or-aborted";
import { ADMIN_PROXY_HEADER, fetchThroughAdminProxy } from "./admin-proxy";
import { API_BASE } from "./api-base";
import { fetchLong } from "./fetch-long";
import { askUntilAnswered, type Cause } from "./line-back";
import { acquireMakingKey, acquireRequestKey, isAbort, REQUEST_KEY_HEADER, releaseRequestKey } from "./request-keys";
import { getUserToken, refreshUserToken } from "./user-auth";

export interface RequestOptions extends RequestInit {
  /** Milliseconds until the answer's head must be there; a body may take longer, as long as it comes. */
  timeout?: number;
  /** A 401 is given back as it is, without another try. */
  _noAuthRetry?: boolean;
  /** Makes something new, and only one of it, whatever becomes of the connection. */
  makesOne?: boolean;
  /** Its answer may take minutes, as an agent's does. */
  isLong?: boolean;
  /** A longer answer is given up on its way. For questions that change nothing. */
  maxBytes?: number;
}

const LONGEST_HALT_MS = 30_000;

/** On a connection of the host's, since all of the browser's may be dead. The host gives only texts, and goes nowhere else. */
async function fetchAside(url: string, init: RequestInit): Promise<Response> {
  const response = await fetchLong(url, init);
  const isText = /^(text|application\/json)\b/.test(response.headers.get("content-type") ?? "text");
  if (isText && !response.headers.has("location")) return response;
  await response.body?.cancel();
  return fetch(url, init);
}

/** An answer of which all has come: the line may die without a word behind its head. */
async function fetchWhole(asked: Promise<Response>, onPiece: () => void, maxBytes: number): Promise<Response> {
  const response = await asked;
  onPiece();
  const reader = response.body?.getReader();
  if (!reader) return response;
  const pieces: Uint8Array[] = [];
  let length = 0;
  for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
    onPiece();
    pieces.push(piece.value);
    length += piece.value.length;
    if (length > maxBytes) {
      void reader.cancel();
      throw new Error("The answer is too long.");
    }
  }
  const whole = new Uint8Array(length);
  let at = 0;
  for (const piece of pieces) {
    whole.set(piece, at);
    at += piece.length;
  }
  return new Response(whole, response);
}

type Send = (headers: Record<string, string>) => Promise<Response>;

/** Header names in lower case, with the user's token unless the caller brings a credential. */
export function buildRequestHeaders(token: string | null, headers?: HeadersInit): Record<string, string> {
  const built = Object.fromEntries(new Headers(headers));
  if (token && !("authorization" in built)) built["authorization"] = `Bearer ${token}`;
  return built;
}

function takeHeader(headers: Record<string, string>, name: string): boolean {
  const key = name.toLowerCase();
  const present = key in headers;
  delete headers[key];
  return present;
}

/** A sentence for the user in place of what the browser says of a request without an answer. */
export function readableError(error: unknown, timeout: number): unknown {
  if (isAbort(error)) {
    const seconds = Math.round(timeout / 1000);
    return new Error(
      `Request timed out after ${seconds}s. The server did not respond — your request may not have been received. Please retry.`,
    );
  }
  return error instanceof TypeError
    ? new Error(`Network error — could not reach the server. Check your connection and retry.`)
    : error;
}

/** A token that has just expired is renewed once; when that fails, the login gate looks into the session. */
async function withRenewedToken(refused: Response, headers: Record<string, string>, send: Send): Promise<Response> {
  const token = (await refreshUserToken()) ? getUserToken() : null;
  if (token) return send({ ...headers, authorization: `Bearer ${token}` });
  window.dispatchEvent(new CustomEvent("qor:auth-failed"));
  return refused;
}

/**
 * The pages' way to the engine. An answer of any status is returned; only a request without an answer raises, with a
 * sentence for the user.
 */
export async function fetchWithTimeout(
  path: string,
  options: RequestOptions = {},
  defaultTimeout = 30_000,
): Promise<Response> {
  const { timeout = defaultTimeout, _noAuthRetry = false, makesOne, isLong, ...rest } = options;
  const { maxBytes = Number.POSITIVE_INFINITY, signal: callerSignal, ...init } = rest;
  const method = (init.method ?? "GET").toUpperCase();
  const url = path.startsWith("/") ? API_BASE + path : path;
  const headers = buildRequestHeaders(getUserToken(), init.headers);
  let proxied = takeHeader(headers, ADMIN_PROXY_HEADER);
  if (proxied) takeHeader(headers, "authorization");
  const acquired = acquireRequestKey(method, url, init.body) ?? (makesOne ? acquireMakingKey(url, init.body) : null);
  if (acquired) headers[REQUEST_KEY_HEADER.toLowerCase()] ??= acquired.key;

  const send: Send = async (sent) => {
    const controller = new AbortController();
    const { signal } = controller;
    const abort = () => controller.abort();
    let timer = setTimeout(abort, timeout);
    const waitFor = (ms: number) => {
      clearTimeout(timer);
      timer = setTimeout(abort, ms);
    };
    if (callerSignal?.aborted) abort();
    else callerSignal?.addEventListener("abort", abort, { once: true });
    const ask = (attempt: AbortSignal, cause: Cause = "first", onPiece = () => {}) => {
      if (cause === "line") waitFor(timeout);
      if (proxied) {
        const request = { path, method, headers: sent, body: init.body, timeout };
        return orAborted(attempt, fetchThroughAdminProxy(request));
      }
      const request = { ...init, headers: sent, signal: attempt };
      if (isLong) return fetchLong(url, request);
      const noteSign = () => {
        waitFor(Math.max(timeout, LONGEST_HALT_MS));
        onPiece();
      };
      return fetchWhole((cause === "first" ? fetch : fetchAside)(url, request), noteSign, maxBytes);
    };
    try {
      signal.throwIfAborted();
      return await (method === "GET" && !isLong ? askUntilAnswered(signal, ask) : ask(signal));
    } catch (error) {
      callerSignal?.removeEventListener("abort", abort);
      await releaseRequestKey(acquired, { error });
      throw readableError(error, timeout);
    } finally {
      clearTimeout(timer);
    }
  };

  let response = await send(headers);
  const ownToken = getUserToken();
  if (response.status === 401 && proxied && !_noAuthRetry && ownToken) {
    // The administrator's credential has run out, or is not meant for this: what the user may do by themselves goes on.
    proxied = false;
    headers["authorization"] = `Bearer ${ownToken}`;
    response = await send(headers);
  }
  // The key is settled by the last answer only, so that a repeat is still the same action to the engine.
  if (response.status === 401 && !proxied && !_noAuthRetry && headers["authorization"]?.startsWith("Bearer ")) {
    response = await withRenewedToken(response, headers, send);
  }
  // What stands between may have given up on an engine that was still making it.
  if (!makesOne || response.status < 500) await releaseRequestKey(acquired, { res: response });
  return response;
}
