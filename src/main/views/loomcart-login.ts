import type { LoomcartLogin } from "../../shared/bridge";
import { isRecord } from "../../shared/is-record";
import { messageOf } from "../../shared/message-of";
import { discardBody } from "../egress/discard-body";
import { netFetch } from "../egress/egress";
import { readRecordOrNothing } from "../egress/engine-requests";
import { clearAuth, setAuth, storedText } from "../store/local-store";
import { type MountPlace, plantCookie } from "./mount-place";

/** Both belong to the machine and outlast a sign-out. */
const SECRET_ROW = "loomcart:ssoSecret";
const LOGIN_ROW = "loomcart:login";
const TIMEOUT_MS = 10_000;

const originRow = (row: string) => `${row}:origin`;

/** Whoever enters another address, a later user of this machine for one, must not be sent what was stored for this one. */
function storedFor(row: string, base: string): string {
  const origin = storedText(originRow(row));
  return !origin || origin === new URL(base).origin ? storedText(row) : "";
}

/** The same, on its way there: the first address that gets it stays the only one. */
function handOver(row: string, base: string): string {
  const text = storedFor(row, base);
  if (text) setAuth(originRow(row), new URL(base).origin);
  return text;
}

function store(row: string, text: string): void {
  clearAuth(originRow(row));
  if (text) setAuth(row, text);
  else clearAuth(row);
}

export const loginStatus = (base: string) => ({
  hasLogin: storedFor(LOGIN_ROW, base) !== "",
  hasSecret: storedFor(SECRET_ROW, base) !== "",
});

export const storeSecret = (secret: string): void => store(SECRET_ROW, secret.trim());

/** Tells whether there is a login now. */
export function storeLogin({ id, password }: LoomcartLogin): boolean {
  const hasLogin = Boolean(id.trim() && password);
  store(LOGIN_ROW, hasLogin ? JSON.stringify({ id: id.trim(), password }) : "");
  return hasLogin;
}

/** The dashboard's own way in, when it shares a secret with this machine: it signs in and goes on to the page. */
export function loomcartTarget(base: string, path: string): string {
  const embedded = `${path}${path.includes("?") ? "&" : "?"}embed=1`;
  const secret = handOver(SECRET_ROW, base);
  if (!secret) return base + embedded;
  return `${base}/api/qor-sso?s=${encodeURIComponent(secret)}&url=${encodeURIComponent(embedded)}`;
}

type LoginOutcome = { ok: true } | { ok: false; reason: string };

/** Signs in with the stored login, so that the dashboard opens without its form, which would lose the embedded layout. */
export async function refreshLoomcartLogin(place: MountPlace): Promise<LoginOutcome> {
  const text = handOver(LOGIN_ROW, place.base);
  if (!text) return { ok: false, reason: "no-creds" };
  const login = readLogin(text);
  if (!login) return { ok: false, reason: "bad-creds" };
  try {
    const response = await netFetch(`${place.base}/api/login`, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify(login),
      redirect: "manual",
      signal: AbortSignal.timeout(TIMEOUT_MS),
    });
    if (!response.ok) {
      discardBody(response);
      return { ok: false, reason: "login-failed" };
    }
    const { token, success } = await readRecordOrNothing(response);
    if (typeof token !== "string" || !token || success === false) return { ok: false, reason: "login-failed" };
    // The dashboard's own scripts read it.
    await plantCookie(place, { url: place.base, name: "token", value: token, isHttpOnly: false });
    return { ok: true };
  } catch (error) {
    return { ok: false, reason: messageOf(error) };
  }
}

function readLogin(text: string): LoomcartLogin | null {
  try {
    const login: unknown = JSON.parse(text);
    if (!isRecord(login)) return null;
    const { id, password } = login;
    return typeof id === "string" && id && typeof password === "string" && password ? { id, password } : null;
  } catch {
    return null;
  }
}
