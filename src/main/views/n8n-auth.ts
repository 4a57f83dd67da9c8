import { randomBytes } from "node:crypto";
import { isRecord } from "../../shared/is-record";
import { messageOf } from "../../shared/message-of";
import { PRODUCTION_ADMIN_EMAIL } from "../../shared/origins";
import { discardBody } from "../egress/discard-body";
import { netFetch } from "../egress/egress";
import { readRecordOrNothing, textOr } from "../egress/engine-requests";
import { currentUser } from "../session/app-identity-broker";
import { getAuth, setAuth } from "../store/local-store";
import { type MountPlace, mayPlant, plantCookie } from "./mount-place";
import { isTrustedRemoteOrigin, normalizeRemoteBase, trustedOriginSet } from "./remote-view-policy";

const TRUSTED = trustedOriginSet(
  ["http://localhost:5678", "http://127.0.0.1:5678", "http://[::1]:5678", process.env.N8N_BASE_URL],
  process.env.QOR_N8N_TRUSTED_ORIGINS,
);
const COOKIE = "n8n-auth";
const TIMEOUT_MS = 10_000;
/** One of each kind that a password rule may ask for. */
const PASSWORD_END = "Qr7!";

/** n8n has one owner on this machine, whoever is signed in here. */
const PASSWORD_ROW = "n8n_embed_pw";
const EMAIL_ROW = "n8n_embed_email";

export type N8nAuth = { ok: true; reused: boolean } | { ok: false; error: string };

interface Issued {
  status: number;
  cookie: string | null;
  error?: string;
}

function request(url: string, options: RequestInit = {}): Promise<Response> {
  return netFetch(url, { ...options, redirect: "manual", signal: AbortSignal.timeout(TIMEOUT_MS) });
}

/** Signs the editor in as n8n's owner, through n8n's own requests; n8n never learns a secret of the client's. */
export async function ensureN8nAuth(place: MountPlace): Promise<N8nAuth> {
  let origin: string;
  try {
    origin = normalizeRemoteBase(place.base);
  } catch {
    return { ok: false, error: "invalid n8n origin" };
  }
  if (!isTrustedRemoteOrigin(origin, TRUSTED)) return { ok: false, error: "untrusted n8n origin" };
  if (await isStillSignedIn(place, origin)) return { ok: true, reused: true };

  const needsOwner = await asksForOwner(origin);
  let password = getAuth(PASSWORD_ROW);
  if (!password) {
    if (!needsOwner) return { ok: false, error: "no stored n8n password" };
    password = randomBytes(18).toString("base64url") + PASSWORD_END;
    setAuth(PASSWORD_ROW, password);
  }
  const own = textOr(currentUser()?.email, PRODUCTION_ADMIN_EMAIL);
  const owner = { email: own, firstName: "QOR", lastName: "Operator", password };
  let email = own;
  let issued = needsOwner ? await post(`${origin}/rest/owner/setup`, owner) : null;
  if (!issued?.cookie) {
    email = getAuth(EMAIL_ROW) || own;
    issued = await post(`${origin}/rest/login`, { emailOrLdapLoginId: email, password });
  }
  if (!issued.cookie) {
    const why = issued.error ? ` ${issued.error}` : "";
    return { ok: false, error: `n8n auth failed (HTTP ${issued.status})${why}` };
  }
  setAuth(EMAIL_ROW, email);
  if (!mayPlant(place)) return { ok: true, reused: true };
  try {
    await plantCookie(place, { url: origin, name: COOKIE, value: issued.cookie, isHttpOnly: true });
  } catch (error) {
    return { ok: false, error: `cookie plant failed: ${messageOf(error)}` };
  }
  return { ok: true, reused: false };
}

async function isStillSignedIn({ cookies }: MountPlace, origin: string): Promise<boolean> {
  try {
    const value = await cookies.get(origin, COOKIE);
    if (!value) return false;
    const response = await request(`${origin}/rest/login`, { headers: { cookie: `${COOKIE}=${value}` } });
    discardBody(response);
    return response.status === 200;
  } catch {
    return false;
  }
}

async function asksForOwner(origin: string): Promise<boolean> {
  try {
    const response = await request(`${origin}/rest/settings`);
    const { data } = await readRecordOrNothing(response);
    const management = isRecord(data) ? data.userManagement : null;
    return response.ok && isRecord(management) && management.showSetupOnFirstLoad === true;
  } catch {
    return false;
  }
}

async function post(url: string, body: object): Promise<Issued> {
  try {
    const response = await request(url, {
      method: "POST",
      headers: { "content-type": "application/json", accept: "application/json" },
      body: JSON.stringify(body),
    });
    discardBody(response);
    const header = response.headers.getSetCookie().find((cookie) => cookie.startsWith(`${COOKIE}=`));
    const value = header?.slice(COOKIE.length + 1).split(";", 1)[0];
    return { status: response.status, cookie: value ? decodeURIComponent(value) : null };
  } catch (error) {
    return { status: 0, cookie: null, error: messageOf(error) };
  }
}
