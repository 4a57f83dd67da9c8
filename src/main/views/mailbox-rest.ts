import type { LocalRestResult } from "../../shared/bridge";
import { isRecord, type UnknownRecord } from "../../shared/is-record";
import { MAX_BODY_BYTES } from "../../shared/mailbox";
import { messageOf } from "../../shared/message-of";
import { PRODUCTION_MAILBOX_URL } from "../../shared/origins";
import { isLocalPart, ownTeamAddress } from "../../shared/team-address";
import type { HandlerRegistry } from "../../shell";
import { isPackagedApp } from "../egress/engine-url";
import { answerPages } from "../ipc-handlers/answer-pages";
import { getToken } from "../session/admin-token";
import { currentUser } from "../session/app-identity-broker";
import { clearAuth, setAuth, storedText } from "../store/local-store";
import { type GetMainWindow, refuseOthers } from "../windows/main-window-rule";
import { fetchLocalRest, guarded, hasControlCharacter, type RestFailure, reasonOf, refuse } from "./local-rest";
import { applyIdentityPolicy, type MailboxIdentity } from "./mailbox-access";

/** The local engine brings a stand-in for a client that runs from its source. */
const BASE = isPackagedApp() ? PRODUCTION_MAILBOX_URL : "http://127.0.0.1:7414";
const TOKEN_ROW = "mailbox:token";
const LIMITS = { timeoutMs: 10_000, maxBytes: 1_048_576 };
const MAX_PATH = 64;
const ALLOWED = new Map([
  ["GET", ["/health", "/code", "/messages", "/addresses", "/inbox", "/message"]],
  ["POST", ["/read", "/internal-send", "/mailboxes"]],
]);
const QUERY = new Map([
  ["address", /^(?=.{1,254}$)[A-Za-z0-9._%+-]+@[A-Za-z0-9.-]+\.[A-Za-z]{2,}$/],
  ["since", /^\d{1,12}$/],
  ["max", /^\d{1,3}$/],
  ["limit", /^\d{1,4}$/],
  ["id", /^[A-Za-z0-9-]{8,64}$/],
  ["folder", /^(in|sent)$/],
  ["unread", /^[01]$/],
]);
const WORDS = {
  timeout: "Mailbox did not respond in time.",
  unreachable: "Could not reach the mailbox service.",
  redirect: "Unexpected redirect.",
  tooLarge: "Response too large or unreadable.",
  malformed: "Malformed response.",
};

const bad = (error: string) => refuse("bad-request", error);
const isPlain = (value: unknown): value is UnknownRecord => isRecord(value) && !Array.isArray(value);

interface Checked {
  ok: true;
  method: string;
  path: string;
  search: string;
  body: unknown;
}

export function validateRequest(request: unknown): Checked | RestFailure {
  if (!isRecord(request)) return bad("Malformed request.");
  const method = String(request.method ?? "GET").toUpperCase();
  const paths = ALLOWED.get(method);
  if (!paths) return bad("Only GET and POST are allowed.");
  const { path, query } = request;
  if (typeof path !== "string" || !path.startsWith("/") || path.length > MAX_PATH) return bad("Invalid path.");
  if (path.startsWith("//") || /\\|%2e|%2f|\.\./i.test(path) || hasControlCharacter(path))
    return bad("Suspicious path.");
  if (!paths.includes(path)) return refuse("forbidden", "Endpoint not in the mailbox allowlist.");

  let { body } = request;
  if (path === "/mailboxes") {
    if (!isPlain(body)) return bad("Body must be a JSON object.");
    const { localPart, ...others } = body;
    if (typeof localPart !== "string" || Object.keys(others).length)
      return bad("Provisioning requires only localPart.");
    const name = localPart.trim().toLowerCase();
    if (!isLocalPart(name)) return bad("Invalid mailbox local-part.");
    body = { localPart: name };
  }

  if (query !== undefined && query !== null && !isPlain(query)) return bad("query must be an object.");
  const search = new URLSearchParams();
  for (const [name, value] of Object.entries(query ?? {})) {
    if (value === undefined || value === null || value === "") continue;
    const rule = QUERY.get(name);
    if (!rule) return bad(`Unknown query param: ${name}.`);
    if (!rule.test(String(value))) return bad(`Invalid value for ${name}.`);
    search.append(name, String(value));
  }
  return { ok: true, method, path, search: search.size ? `?${search}` : "", body };
}

/** The token alone would serve whoever signs in here after an administrator. */
async function identity(): Promise<MailboxIdentity> {
  const user = currentUser();
  const isAdmin = user?.role === "admin" && Boolean(await Promise.resolve(getToken()).catch(() => null));
  return { isAdmin, ownAddress: ownTeamAddress(user) };
}

export async function mailboxRest(request: unknown): Promise<LocalRestResult> {
  const allowed = applyIdentityPolicy(request, await identity());
  if (!allowed.ok) return allowed;
  const checked = validateRequest(allowed.request);
  if (!checked.ok) return checked;
  const { method, path, search, body } = checked;
  const token = storedText(TOKEN_ROW);
  if (!token && path !== "/health")
    return refuse("not-connected", "Mailbox is not connected on this device — paste the access token first.");

  const headers: Record<string, string> = { Accept: "application/json" };
  if (token) headers.Authorization = `Bearer ${token}`;
  let text: string | undefined;
  if (method === "POST" && body !== undefined && body !== null) {
    if (!isPlain(body)) return bad("Body must be a JSON object.");
    try {
      text = JSON.stringify(body);
    } catch {
      return bad("Unserializable body.");
    }
    if (Buffer.byteLength(text) > MAX_BODY_BYTES) return bad("Body too large.");
    headers["Content-Type"] = "application/json";
  }
  const rejected = (status: number) =>
    status === 401 ? refuse("unauthorized", "The mailbox token was rejected — re-paste it.") : null;
  const url = BASE + path + search;
  const answer = await fetchLocalRest(url, { method, headers, body: text }, LIMITS, WORDS, rejected);
  if ("ok" in answer) return answer;
  const { status, isOk, body: data } = answer;
  if (!isOk) return refuse("http-error", reasonOf(isRecord(data) ? data.error : null, status), status);
  return { ok: true, status, data };
}

export function registerMailboxRest(registry: HandlerRegistry, getMainWindow: GetMainWindow): void {
  const stranger = { ok: false, error: "Unauthorized IPC sender." };
  const only = (refusal: unknown) => answerPages(registry, refuseOthers(getMainWindow, refusal));
  only({ ...stranger, code: "forbidden" })("mailboxRest", (_event, request) => guarded(() => mailboxRest(request)));
  only(stranger)("mailboxSetToken", (_event, options) => {
    const token = "token" in options ? options.token.trim() : null;
    if (token === "") return { ok: false, error: "Empty token." };
    try {
      if (token) setAuth(TOKEN_ROW, token);
      else clearAuth(TOKEN_ROW);
      return { ok: true, hasToken: token !== null };
    } catch (error) {
      return { ok: false, error: messageOf(error) || "Could not store the token." };
    }
  });
  only({ hasToken: false })("mailboxTokenStatus", () => ({ hasToken: storedText(TOKEN_ROW) !== "" }));
}
