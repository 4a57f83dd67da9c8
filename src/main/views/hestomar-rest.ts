import type { LocalRestResult } from "../../shared/bridge";
import { isRecord, type UnknownRecord } from "../../shared/is-record";
import { storedText } from "../store/local-store";
import { fetchLocalRest, hasControlCharacter, type RestFailure, reasonOf, refuse } from "./local-rest";
import { projectByEndpoint, scrubSecrets } from "./scrub-secrets";

/**
 * The dashboard's way to Hestomar on this computer. A page names a method, a path and perhaps a small body; where that
 * goes, and with which key, is fixed here. What is not listed is refused, also when the tool serves it.
 */

export const HESTOMAR_BASE = "http://127.0.0.1:3456";
export const KEY_ROW = "hestomar:adminKey";
const LIMITS = { timeoutMs: 8_000, maxBytes: 2_097_152 };
const MAX_PATH = 512;
const MAX_BODY = 32_768;

const ENDPOINTS: [method: string, path: string, takesBody?: "body"][] = [
  ["GET", "/health"],
  ["GET", "/api/v1/profiles"],
  ["GET", "/api/v1/profiles/<id>"],
  ["GET", "/api/v1/profiles/<id>/warming/status"],
  ["GET", "/api/v1/browsers"],
  ["GET", "/api/v1/browsers/count"],
  ["GET", "/api/v1/proxies"],
  ["GET", "/api/v1/analytics/overview"],
  ["GET", "/api/v1/analytics/detections"],
  ["GET", "/api/v1/analytics/profiles/health"],
  ["GET", "/api/v1/warming/plans"],
  ["POST", "/api/v1/profiles", "body"],
  ["POST", "/api/v1/profiles/batch", "body"],
  ["POST", "/api/v1/proxies", "body"],
  ["POST", "/api/v1/profiles/<id>/warming/start", "body"],
  ["POST", "/api/v1/profiles/<id>/launch"],
  ["POST", "/api/v1/profiles/<id>/stop"],
  ["POST", "/api/v1/browsers/<id>/stop"],
  ["POST", "/api/v1/browsers/stop-all"],
  ["POST", "/api/v1/proxies/<id>/check"],
  ["POST", "/api/v1/proxies/check-all"],
  ["PATCH", "/api/v1/profiles/<id>", "body"],
  ["DELETE", "/api/v1/profiles/<id>"],
  ["DELETE", "/api/v1/proxies/<id>"],
];
const METHODS = [...new Set(ENDPOINTS.map(([method]) => method))];
const ALLOWED = ENDPOINTS.map(([method, path, takesBody]) => ({
  method,
  pattern: new RegExp(`^${path.replace("<id>", "[A-Za-z0-9_-]{1,128}")}$`),
  takesBody: takesBody === "body",
}));

const QUERY = new Map([
  ["page", /^\d{1,6}$/],
  ["pageSize", /^\d{1,6}$/],
  ["status", /^(ready|running|locked|error)$/],
  ["groupId", /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i],
]);

const WORDS = {
  timeout: "Hestomar did not respond in time.",
  unreachable: "Could not reach Hestomar — is it running?",
  redirect: "Unexpected redirect from Hestomar.",
  tooLarge: "Hestomar response was too large or unreadable.",
  malformed: "Hestomar returned a malformed response.",
};

const bad = (error: string) => refuse("bad-request", error);

interface Checked {
  ok: true;
  method: string;
  pathname: string;
  search: string;
  takesBody: boolean;
}

function isKnownQuery(method: string, pathname: string, search: URLSearchParams): boolean {
  if (method !== "GET" || pathname !== "/api/v1/profiles") return false;
  return [...search].every(([name, value]) => QUERY.get(name)?.test(value));
}

export function validateRequest(request: unknown): Checked | RestFailure {
  if (!isRecord(request)) return bad("Malformed request.");
  const method = String(request.method ?? "GET").toUpperCase();
  if (!METHODS.includes(method)) return bad("Unsupported method.");
  const { path } = request;
  if (typeof path !== "string" || !path || path.length > MAX_PATH) return bad("Invalid path.");
  // An address would be read without them, and then be another one than was judged here.
  if (hasControlCharacter(path)) return bad("Control characters are not allowed.");
  if (!path.startsWith("/")) return bad("Path must be server-relative.");
  if (path.startsWith("//")) return bad("Protocol-relative paths are not allowed.");
  if (path.includes("\\")) return bad("Backslashes are not allowed.");
  if (/%2f|%5c|%2e%2e|\.\./i.test(path)) return bad("Suspicious path segment.");
  if (!URL.canParse(path, HESTOMAR_BASE)) return bad("Unparseable path.");
  const { origin, hash, search, searchParams, pathname } = new URL(path, HESTOMAR_BASE);
  if (origin !== HESTOMAR_BASE) return bad("Request origin is pinned to the local Hestomar instance.");
  if (hash) return bad("Fragments are not allowed.");
  if (search && !isKnownQuery(method, pathname, searchParams))
    return bad("Query string not allowed (or invalid) for this endpoint.");
  const endpoint = ALLOWED.find((known) => known.method === method && known.pattern.test(pathname));
  if (!endpoint) return refuse("forbidden", "This endpoint is not in the dashboard allowlist.");
  return { ok: true, method, pathname, search, takesBody: endpoint.takesBody };
}

function serializeBody(body: unknown): string | null {
  if (!isRecord(body) || Array.isArray(body)) return null;
  try {
    const text = JSON.stringify(body);
    return text.length <= MAX_BODY ? text : null;
  } catch {
    return null;
  }
}

export async function hestomarRest(request: unknown): Promise<LocalRestResult> {
  const checked = validateRequest(request);
  if (!checked.ok) return checked;
  const { method, pathname, search, takesBody } = checked;
  const key = storedText(KEY_ROW);
  if (!key)
    return refuse(
      "not-connected",
      "Hestomar is not connected on this device — use Auto-connect (with your admin key) first.",
    );

  const headers: Record<string, string> = { "X-API-Key": key, Accept: "application/json" };
  const given = isRecord(request) ? (request.body ?? null) : null;
  let body: string | undefined;
  if (given !== null) {
    if (!takesBody) return bad("This endpoint does not accept a request body.");
    const text = serializeBody(given);
    if (text === null) return bad("Invalid request body (must be a small JSON object).");
    body = text;
    headers["Content-Type"] = "application/json";
  }
  const answer = await fetchLocalRest(HESTOMAR_BASE + pathname + search, { method, headers, body }, LIMITS, WORDS);
  if ("ok" in answer) return answer;
  const { status, isOk } = answer;
  if (status === 401 || status === 403)
    return refuse("unauthorized", "Hestomar rejected the stored key — reconnect.", status);
  const whole = scrubSecrets(answer.body);
  const fields: UnknownRecord = isRecord(whole) && !Array.isArray(whole) ? whole : {};
  if (!isOk) return refuse("http-error", reasonOf(isRecord(fields.error) && fields.error.message, status), status);
  const data = projectByEndpoint(pathname, Object.hasOwn(fields, "data") ? fields.data : whole);
  return { ok: true, status, data, ...(fields.meta ? { meta: fields.meta } : {}) };
}
