import type { AdminFetchRequest, SerializedAdminResponse } from "../../shared/bridge";
import { isRecord } from "../../shared/is-record";
import { discardBody } from "../egress/discard-body";
import type { netFetch } from "../egress/egress";
import { readRecordOrNothing, textOr } from "../egress/engine-requests";

const METHODS = ["GET", "POST", "PUT", "PATCH", "DELETE"];
const REQUEST_HEADERS = [
  "accept",
  "accept-language",
  "cache-control",
  "content-type",
  "idempotency-key",
  "if-match",
  "if-none-match",
  "x-idempotency-key",
  "x-request-id",
  "x-client-request-id",
];
/** By this header the pages' request layer tells which requests go through here. */
const MARKER_HEADER = "x-qor-admin-proxy";
const CLIENT_REQUEST_ID = /^[A-Za-z0-9_.-]{1,128}$/;
const HIDDEN_RESPONSE_HEADERS = ["set-cookie", "set-cookie2"];

const DEFAULT_TIMEOUT_MS = 30_000;
const MIN_TIMEOUT_MS = 1_000;
const MAX_TIMEOUT_MS = 120_000;
const LOGIN_TIMEOUT_MS = 30_000;
const MAX_SECRET_CHARS = 4_096;
const MAX_ERROR_CHARS = 300;

interface EngineAccess {
  /** The engine's origin. */
  base: string;
  netFetch: typeof netFetch;
}

const refusal = (reason: string) => new Error(`admin proxy: ${reason}`);

/** The full address of a page's request, which may lead nowhere but to the engine's API. */
export function pinnedAdminUrl(path: unknown, base: string): string {
  if (typeof path !== "string" || !path.startsWith("/") || path.startsWith("//")) {
    throw refusal("only relative /api/ paths are allowed");
  }
  if (path.includes("#")) throw refusal("URL fragments are not allowed");
  // "/\" and "/./" among others can still lead elsewhere, so the resolved address has the last word.
  const url = URL.canParse(path, base) ? new URL(path, base) : null;
  const isPinned =
    url?.origin === new URL(base).origin && (url.pathname === "/api" || url.pathname.startsWith("/api/"));
  if (!isPinned) throw refusal("request escaped the pinned API boundary");
  return url.href;
}

/** No page can bring a credential: every header outside the list is refused. */
export function normalizeHeaders(headers: unknown): Record<string, string> {
  const normalized: Record<string, string> = {};
  for (const [givenName, givenValue] of headerPairs(headers)) {
    const name = String(givenName).toLowerCase();
    if (name === MARKER_HEADER) continue;
    if (!REQUEST_HEADERS.includes(name)) throw refusal(`request header "${name}" is not allowed`);
    const value = String(givenValue);
    // The engine refuses the whole request for an id of another form.
    if (name === "x-client-request-id" && !CLIENT_REQUEST_ID.test(value)) continue;
    normalized[name] = value;
  }
  return normalized;
}

function headerPairs(headers: unknown): Iterable<unknown[]> {
  if (headers instanceof Headers) return headers.entries();
  if (Array.isArray(headers)) return headers.map((pair: unknown) => (Array.isArray(pair) ? pair : [pair]));
  return isRecord(headers) ? Object.entries(headers) : [];
}

function allowedMethod(method: unknown): string {
  const name = String(method || "GET").toUpperCase();
  if (!METHODS.includes(name)) throw refusal(`method ${name} is not allowed`);
  return name;
}

function allowedBody(body: unknown): string | ArrayBuffer | Uint8Array<ArrayBuffer> | undefined {
  if (body === undefined || body === null) return undefined;
  if (typeof body === "string" || body instanceof ArrayBuffer) return body;
  if (ArrayBuffer.isView(body)) return new Uint8Array(body.buffer, body.byteOffset, body.byteLength).slice();
  throw refusal("request body must be a string or byte buffer");
}

function allowedTimeout(timeout: unknown): number {
  const ms = Math.trunc(Number(timeout));
  return Number.isFinite(ms) ? Math.min(Math.max(ms, MIN_TIMEOUT_MS), MAX_TIMEOUT_MS) : DEFAULT_TIMEOUT_MS;
}

const NO_SESSION: SerializedAdminResponse = {
  status: 401,
  statusText: "Unauthorized",
  headers: [["content-type", "application/json"]],
  body: new TextEncoder().encode('{"error":"Admin session unavailable"}'),
};

interface Custody {
  getToken: () => Promise<string | null | undefined>;
  /** Removes this token, unless another one has taken its place. */
  clearToken: (token: string) => Promise<unknown>;
}

/** A single refusal says little: some requests are for people, not for the administrator's secret. */
async function isRefusedEverywhere(token: string, { base, netFetch }: EngineAccess): Promise<boolean> {
  const options = {
    headers: { authorization: `Bearer ${token}` },
    redirect: "manual",
    signal: AbortSignal.timeout(DEFAULT_TIMEOUT_MS),
  } as const;
  const response = await netFetch(`${base}/api/admin/agents`, options, { authorizedBearer: "admin-token" });
  discardBody(response);
  return response.status === 401;
}

/**
 * Performs a page's request to the admin API with the credential that the page never sees. One that the engine no longer
 * knows is dropped.
 */
export async function proxyAdminFetch(
  request: AdminFetchRequest,
  { base, netFetch, getToken, clearToken }: EngineAccess & Custody,
): Promise<SerializedAdminResponse> {
  const token = await getToken();
  if (!token) return NO_SESSION;

  const { path, method, headers, body, timeout }: Partial<Record<keyof AdminFetchRequest, unknown>> = request ?? {};
  const allowed = allowedMethod(method);
  const url = pinnedAdminUrl(path, base);
  const options: RequestInit = {
    method: allowed,
    headers: { ...normalizeHeaders(headers), authorization: `Bearer ${token}` },
    body: allowedBody(body),
    redirect: "manual",
    // It runs until the body has been read.
    signal: AbortSignal.timeout(allowedTimeout(timeout)),
  };
  const response = await netFetch(url, options, { authorizedBearer: "admin-token" });
  if (response.status === 401 && (await isRefusedEverywhere(token, { base, netFetch }).catch(() => false))) {
    discardBody(response);
    await clearToken(token);
    return NO_SESSION;
  }
  return {
    status: response.status,
    statusText: response.statusText,
    headers: [...response.headers].filter(([name]) => !HIDDEN_RESPONSE_HEADERS.includes(name.toLowerCase())),
    body: new Uint8Array(await response.arrayBuffer()),
  };
}

/** Exchanges the admin secret for a token that goes straight into custody. */
export async function loginAdmin(
  secret: unknown,
  { base, netFetch, setToken }: EngineAccess & { setToken: (token: string) => Promise<{ ok: boolean }> },
): Promise<{ success: true } | { success: false; error: string }> {
  if (typeof secret !== "string" || !secret.trim() || secret.length > MAX_SECRET_CHARS) {
    return { success: false, error: "Invalid admin secret" };
  }
  const response = await netFetch(`${base}/api/admin/login`, {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify({ secret }),
    redirect: "manual",
    signal: AbortSignal.timeout(LOGIN_TIMEOUT_MS),
  });
  const { token, error } = await readRecordOrNothing(response);
  if (!response.ok || typeof token !== "string" || !token) {
    return { success: false, error: textOr(error, "Admin login failed").slice(0, MAX_ERROR_CHARS) };
  }
  const stored = await setToken(token);
  return stored.ok ? { success: true } : { success: false, error: "Secure admin-token custody is unavailable" };
}
