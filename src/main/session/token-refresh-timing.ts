export const TRANSIENT_RETRY_MS = 90_000;
export const MAX_RETRY_MS = 1_200_000;
/** A longer wait does not fit into a timer, which would then fire at once. */
export const TIMER_LIMIT_MS = 2_147_483_647;

const LEAD_TIME_MS = 600_000;
const JITTER_MS = 30_000;

/** Spreads the renewals of many clients that wake together. */
const jitter = () => Math.floor(Math.random() * JITTER_MS);

export function retryDelay(attempt: number): number {
  return Math.min(TRANSIENT_RETRY_MS * 2 ** attempt, MAX_RETRY_MS) + jitter();
}

/** How long to wait until the token is renewed; null when it does not say when it expires. */
export function renewalDelay(token: string | null, { justRenewed }: { justRenewed: boolean }): number | null {
  const expiry = token && expiryOf(token);
  if (!expiry) return null;
  const left = expiry - LEAD_TIME_MS - Date.now();
  if (left > 0) return left;
  // A fresh token that is due already means a clock that runs ahead or very short tokens: asking again at once would
  // never end.
  return justRenewed ? retryDelay(0) : 0;
}

/** Null for a payload that cannot be read, too. */
export function decodeJWTPayload(token: string): { exp?: unknown; role?: unknown } | null {
  try {
    return payloadOf(token);
  } catch {
    return null;
  }
}

/** In milliseconds since 1970; null where the token doesn't say it. */
export function expiryOf(token: string): number | null {
  const expiry = decodeJWTPayload(token)?.exp;
  return typeof expiry === "number" ? expiry * 1000 : null;
}

/** Raises for a token of three parts whose middle cannot be read. */
export function hasExpired(token: string): boolean {
  const expiry = payloadOf(token)?.exp;
  return !!expiry && Number(expiry) < Math.floor(Date.now() / 1000);
}

/** As it stands in the token; nobody has verified its signature. */
function payloadOf(token: string): { exp?: unknown } | null {
  const parts = token.split(".");
  if (parts.length !== 3) return null;
  const payload: unknown = JSON.parse(Buffer.from(parts[1] ?? "", "base64url").toString("utf8"));
  return typeof payload === "object" ? payload : null;
}
